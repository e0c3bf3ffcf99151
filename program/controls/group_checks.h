#pragma once

class QGroupBox;

/// The check boxes of a group box, counted from 1 in the order in which they were made: channels, as a rule.

/// Shows the boxes first to last and hides the others. The current one is checked and cannot be changed.
/// Returns how many boxes there are.
int ShowGroupChecks(const QGroupBox* group, int first, int last, int current);

/// Checks or clears every box; the current one is checked. Returns how many boxes there are.
int CheckGroupButtons(const QGroupBox* group, bool checked, int current);

/// The checked boxes of those from first to last, the lowest bit for box 1; -1 when none is, 0 when all are.
int GetGroupCheckMask(const QGroupBox* group, int first, int last);
