#pragma once

#include <vector>

#include <QMargins>
#include <QRect>

/// Places of video windows in an area, for 1, 4, 6, 8, 9, 10, 13, 14, 16 or 25 of them; none for any other
/// number. 10 and 13 windows have a second arrangement, variant 1. The margins are taken off each window.
std::vector<QRect> CalcSplitLayout(const QRect& area, int windows, const QMargins& margins = {},
                                   int variant = 0);
