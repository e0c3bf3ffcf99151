#pragma once

#include <functional>

#include <QAbstractItemModel>
#include <QTimer>

#include "program/controls/spreadsheet.h"

/// The texts of a list as it is now. They are taken bit by bit, so that the window goes on; when the list
/// changes before, the rest at once. It ends with the list at the latest.
class ListCopy : public QObject
{
    Q_OBJECT

public:
    explicit ListCopy(QAbstractItemModel* list);

    /// Hands the texts over once all are there, and ends. The sheet has no name.
    void whenDone(std::function<void(Sheet)> taker);

private:
    void takeRow();
    void takeSome();
    void takeAll();

    const QAbstractItemModel& list;
    const int count;
    Sheet sheet;
    QTimer turn;
    std::function<void(Sheet)> taker;
};
