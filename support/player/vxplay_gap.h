#pragma once

#include "support/player/vxplay.h"

/// VxPlayJump of a master to a moment that is wanted even when nobody has a picture of it: the clock goes on
/// from there, and does not skip what is missing until the next one.
VXPLAY_EXPORT void VxPlayJumpIntoGap(const VxPlayMaster& master, qint64 time);
