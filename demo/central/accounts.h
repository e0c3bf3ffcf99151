#pragma once

namespace demo {

/// A user of the platform; all have the same password.
struct Account
{
    const char* name;
    int level;   ///< 1 administrator, 2 operator, 3 guest
    int verdict; ///< what a login with the right password comes to
};

} // namespace demo
