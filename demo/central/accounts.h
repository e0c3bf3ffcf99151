#pragma once

namespace demo {

/// A user of the platform; all have the same password.
struct Account
{
    const char* name;
    int level;   ///< 1 administrator, 2 operator, 3 guest
    int verdict; ///< what a login with the right password comes to
};

/// What a user may do with a device, summed.
namespace Right {
enum
{
    SeeSettings = 1,
    ChangeSettings = 2,
    Talk = 4,
    Alarms = 8,
    Playback = 16,
    Pictures = 32,
    Record = 64,
    Steer = 128,
    Seal = 256,
    Unseal = 512,
    Sound = 1024
};
}
/// Restart them, switch their outputs, write to their drivers.
inline bool mayActOnDevices(const Account& account)
{
    constexpr int guest = 3;
    return account.level != guest;
}

/// To every device.
inline int rightsOf(const Account& account)
{
    using namespace Right;
    constexpr int guest = Right::Alarms | Playback;
    constexpr int anOperator = guest | Talk | Pictures | Record | Steer | Seal | Unseal | Sound | SeeSettings;
    return account.level == 3 ? guest : account.level == 2 ? anOperator : anOperator | ChangeSettings;
}

} // namespace demo
