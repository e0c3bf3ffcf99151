#pragma once

#include "support/base/export.h"

/// Work in the background (see background.h) that waits for somebody who may never answer, and uses nothing
/// of the program meanwhile. As long as this lives, others have its thread's place, and waitForBackground
/// counts it as done in the end.
class BASE_EXPORT LongWait
{
public:
    LongWait();
    LongWait(const LongWait&) = delete;
    LongWait& operator=(const LongWait&) = delete;
    ~LongWait();
};
