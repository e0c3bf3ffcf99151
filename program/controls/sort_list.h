#pragma once

#include <QTreeWidget>

/// A table that sorts itself when a column header is clicked, and then numbers its rows in the first column.
/// Rows are QTreeWidgetItems: they keep their identity, texts, icons, colours and data wherever they move.
///
/// Texts that read as numbers ("12.5", also an empty one, as 0) come first and by value, then IPv4 addresses,
/// then dates ("31-12-2024"), then all others by their pinyin initials.
class CSortListCtrl : public QTreeWidget
{
    Q_OBJECT

public:
    explicit CSortListCtrl(QWidget* parent = nullptr);

    /// Makes the columns of a text "heading,width;heading,width;...", as language files hold it, and empties
    /// the list. False when a column has no width; those before it stay.
    bool SetHeadings(const QString& headings);

    /// Inserts a row with its texts, the first at the top being 0.
    QTreeWidgetItem* InsertItem(int row, const QStringList& texts);

    void SortColumn(int column, bool ascending);

    /// Compares every column as text.
    void setTextOnly(bool on) { textOnly = on; }
    /// Lets a click on the first column sort too.
    void setFirstColumnSortable(bool on) { firstColumnSortable = on; }

signals:
    /// The rows have a new order.
    void sorted();

private:
    void onHeaderClicked(int column);

    bool textOnly = false;
    bool firstColumnSortable = false;
    int sortedColumn = -1;
    bool sortedAscending = true;
};
