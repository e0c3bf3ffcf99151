#pragma once

#include "program/controls/record_ctrl.h"

/// Which rows of a long list are shown, and where the moves of a pager lead. Rows are counted from 0.
struct LogPages
{
    int total = 0;
    int start = 0; ///< first row shown
    int shown = 0;

    /// First row of the page that a move leads to.
    int target(CRecordCtrl::Move move, int pageSize) const;
    /// The moves that lead somewhere, as bits.
    int moves() const;
};
