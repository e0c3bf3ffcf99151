#pragma once

#include <agg2/agg_trans_affine.h>

/// An affine matrix (sx, shy, shx, sy, tx, ty): (x, y) goes to (sx x + shx y + tx, shy x + sy y + ty). A step
/// that is added applies after those already there; angles are radians.
using RMatrix = agg::trans_affine;
using rmatrix_rotation = agg::trans_affine_rotation;
using rmatrix_scaling = agg::trans_affine_scaling;
using rmatrix_translation = agg::trans_affine_translation;
