#pragma once

#include <QIcon>

#include "program/alarmlog/log_texts.h"
#include "program/controls/row_table.h"
#include "program/controls/sort_list.h"

class EmptyNote;
class LogModel;

/// The rows of a log, in their order. Takes 100,000 of them.
class LogList : public RowTable
{
    Q_OBJECT

public:
    LogList();

    /// The columns that readListColumns() finds; empties the list.
    void SetHeadings(const QString& headings);
    void add(std::vector<LogLine> lines);
    void setText(int row, int column, const QString& text);
    void clear();
    int count() const;

    /// What an empty list says: that it waits for a question, or that there was nothing.
    void setAsked(bool asked);

signals:
    /// A row was clicked that can be shown on the map, once or twice.
    void placeClicked(const LogPosition& place, bool twice);

private:
    void click(const QModelIndex& index, bool twice);

    LogModel* lines;
    EmptyNote* note;
};
