/*
 * Treats the check boxes directly inside a group box as a list numbered from 1; the three public
 * functions fetch it anew through boxesOf and keep nothing between calls.
 */
#include "program/controls/group_checks.h"

#include <QCheckBox>
#include <QGroupBox>

static QList<QCheckBox*> boxesOf(const QGroupBox* group)
{
    // Boxes nested deeper in the group are left out, as they would shift the numbers.
    return group->findChildren<QCheckBox*>(Qt::FindDirectChildrenOnly);
}

int ShowGroupChecks(const QGroupBox* group, int first, int last, int current)
{
    const auto boxes = boxesOf(group);
    for (int number = 1; number <= boxes.size(); ++number) {
        QCheckBox* box = boxes[number - 1];
        box->setVisible(number >= first && number <= last);
        // This also frees the box that was current before; it keeps its check.
        box->setEnabled(number != current);
        if (number == current)
            box->setChecked(true);
    }
    return int(boxes.size());
}

int CheckGroupButtons(const QGroupBox* group, bool checked, int current)
{
    const auto boxes = boxesOf(group);
    // A current of 0 matches no box.
    for (int number = 1; number <= boxes.size(); ++number)
        boxes[number - 1]->setChecked(checked || number == current);
    return int(boxes.size());
}

std::vector<int> GetGroupChecks(const QGroupBox* group)
{
    const auto boxes = boxesOf(group);
    std::vector<int> checked;
    for (int number = 1; number <= boxes.size(); ++number) {
        if (boxes[number - 1]->isChecked())
            checked.push_back(number);
    }
    return checked;
}
