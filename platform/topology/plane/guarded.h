#pragma once

#include <exception>

/// Exceptions (memory that ran out) end at the library's border: the caller gets the failure instead.
template <typename Result, typename Work>
Result guarded(Result failure, Work work)
{
    try {
        return work();
    } catch (const std::exception&) {
        return failure;
    }
}
