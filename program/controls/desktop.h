#pragma once

/// Gives the program its real message boxes, sounds and desktop (the seams of support/base/seam.h).
void provideDesktop();
