#pragma once

#include <optional>

#include "mapengine/topology/plane/bundles.h"

/// Cuts pieces until they have nothing but ends in common. Crossings are rounded to the nearest numbers, and
/// pieces are drawn to ends that are as good as on them: that bends the pieces by so much, while the owner of
/// each still runs through the same places in the same order. With a grid (a power of two on which all ends
/// lie already) crossings fall on the grid. None when the pieces still meet after many rounds.
std::optional<Strands> nodePieces(std::vector<Piece> pieces, double grid = 0);
