#pragma once

#include <QTableView>

#include "program/controls/steady_columns.h"

/// A table of which whole rows are chosen. The keys Left and Right scroll its columns.
class RowTable : public SteadyColumns<QTableView>
{
    Q_OBJECT

public:
    RowTable();

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
};
