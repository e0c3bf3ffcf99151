#pragma once

#include <vector>

#include "platform/topology/plane/piece.h"

/// Cuts pieces until they have nothing but end points in common. Crossings are rounded to the nearest
/// numbers, and pieces are drawn to ends that are as good as on them: that bends the pieces by so much, while
/// each source still runs through the same places in the same order. With a grid (a power of two on which all
/// ends lie already) crossings fall on the grid. False when the pieces still meet after many rounds.
bool nodePieces(std::vector<Piece>& pieces, double grid = 0);
