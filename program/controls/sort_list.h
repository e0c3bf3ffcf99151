#pragma once

#include <QTreeWidget>

#include "program/controls/steady_columns.h"

struct ListColumn
{
    QString title;
    int width = 0;
};
/// The columns of a text "heading,width;heading,width;...", as language files hold it. They end before one
/// that has no width; complete is false then.
std::vector<ListColumn> readListColumns(const QString& headings, bool* complete = nullptr);

/// What models answer for Qt::TextAlignmentRole, of a heading as of what is below it: numbers stand right in
/// every list, words left.
int columnAlignment(bool isNumber);
/// The same for a row of a tree widget, or for its header.
void alignNumbers(QTreeWidgetItem& row, const std::vector<int>& numberColumns);

/// A table that sorts itself when a column header is clicked, as SortKey says, and then numbers its rows in
/// the first column. Rows are QTreeWidgetItems: they keep their identity, texts, icons, colours and data
/// wherever they move.
class CSortListCtrl : public SteadyColumns<QTreeWidget>
{
    Q_OBJECT

public:
    explicit CSortListCtrl(QWidget* parent = nullptr);

    /// The first column numbers the rows. Tell those that hold other numbers before there are headings.
    void setNumberColumns(std::vector<int> columns) { numberColumns = std::move(columns); }

    /// Makes the columns that readListColumns() finds, and empties the list. False when they are not
    /// complete.
    bool SetHeadings(const QString& headings);

    /// Inserts a row with its texts, the first at the top being 0. What is in view stays so, unless the list
    /// stands at its top. The arrow of an order that this ends goes.
    QTreeWidgetItem* InsertItem(int row, const QStringList& texts);
    /// What is in view stays so.
    void RemoveItem(QTreeWidgetItem* row);

    void SortColumn(int column, bool ascending);

    /// For lists whose newest row is the first: a row with new texts moves to the top or, once the list was
    /// sorted, where that wants it. What is selected and in view stays so.
    void PlaceRow(QTreeWidgetItem* row);

    /// Compares every column as text.
    void setTextOnly(bool on) { textOnly = on; }
    /// Lets a click on the first column sort too.
    void setFirstColumnSortable(bool on) { firstColumnSortable = on; }

signals:
    /// The rows have a new order.
    void sorted();

private:
    void onHeaderClicked(int column);
    bool isInOrder(int row) const;
    int placeOf(QTreeWidgetItem* row) const;
    void move(int from, int to);

    std::vector<int> numberColumns{0};
    bool textOnly = false;
    bool firstColumnSortable = false;
    int sortedColumn = -1;
    bool sortedAscending = true;
};
