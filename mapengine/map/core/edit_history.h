#pragma once

#include <memory>

/// Tells steps that could be undone whether what they know of some data still holds. It ends with the object
/// that has it, or earlier.
class EditHistory
{
public:
    /// Expires at the end.
    std::weak_ptr<const void> Now() const { return state; }
    /// Ends it, and begins a new one.
    void End() { state = std::make_shared<char>(); }

private:
    std::shared_ptr<const void> state = std::make_shared<char>();
};
