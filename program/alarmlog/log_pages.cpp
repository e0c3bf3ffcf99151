/*
 * Works out a pager's targets and usable buttons from the total, start and shown count.
 */
#include "program/alarmlog/log_pages.h"

#include <algorithm>

int LogPages::target(CRecordCtrl::Move move, int pageSize) const
{
    switch (move) {
    case CRecordCtrl::First:
        return 0;
    case CRecordCtrl::Previous:
        return std::max(0, start - pageSize);
    case CRecordCtrl::Next:
        return start + shown;
    case CRecordCtrl::Last:
        // With 45 rows and pages of 20 this is 25, so the last page is full, not five rows.
        return std::max(0, total - pageSize);
    }
    return 0;
}

int LogPages::moves() const
{
    if (shown >= total)
        return 0; // there is no other page
    int moves = CRecordCtrl::First | CRecordCtrl::Last;
    if (start > 0)
        moves |= CRecordCtrl::Previous;
    if (start + shown < total)
        moves |= CRecordCtrl::Next;
    return moves;
}
