#include "program/controls/group_checks.h"

#include <QCheckBox>
#include <QGroupBox>

static QList<QCheckBox*> boxesOf(const QGroupBox* group)
{
    return group->findChildren<QCheckBox*>(Qt::FindDirectChildrenOnly);
}

int ShowGroupChecks(const QGroupBox* group, int first, int last, int current)
{
    const auto boxes = boxesOf(group);
    for (int number = 1; number <= boxes.size(); ++number) {
        QCheckBox* box = boxes[number - 1];
        box->setVisible(number >= first && number <= last);
        box->setEnabled(number != current);
        if (number == current)
            box->setChecked(true);
    }
    return int(boxes.size());
}

int CheckGroupButtons(const QGroupBox* group, bool checked, int current)
{
    const auto boxes = boxesOf(group);
    for (int number = 1; number <= boxes.size(); ++number)
        boxes[number - 1]->setChecked(checked || number == current);
    return int(boxes.size());
}

int GetGroupCheckMask(const QGroupBox* group, int first, int last)
{
    const auto boxes = boxesOf(group);
    int mask = 0, all = 0;
    for (int number = qMax(first, 1); number <= qMin(last, int(boxes.size())); ++number) {
        all |= 1 << (number - 1);
        if (boxes[number - 1]->isChecked())
            mask |= 1 << (number - 1);
    }
    return !mask ? -1 : mask == all ? 0 : mask;
}
