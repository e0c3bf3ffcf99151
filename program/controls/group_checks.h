#pragma once

#include <vector>

class QGroupBox;

/// The check boxes of a group box, counted from 1 in the order in which they were made: channels, as a rule.

/// Shows the boxes first to last and hides the others. The current one is checked and cannot be changed.
/// Returns how many boxes there are.
int ShowGroupChecks(const QGroupBox* group, int first, int last, int current);

/// Checks or clears every box; the current one is checked. Returns how many boxes there are.
int CheckGroupButtons(const QGroupBox* group, bool checked, int current);

/// The numbers of the checked boxes.
std::vector<int> GetGroupChecks(const QGroupBox* group);
