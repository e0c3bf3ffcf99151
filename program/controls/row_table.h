#pragma once

#include <QTableView>

/// A table of which whole rows are chosen. A click leaves its columns where they are; the keys Left and Right
/// scroll them.
class RowTable : public QTableView
{
    Q_OBJECT

public:
    RowTable();

    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
};
