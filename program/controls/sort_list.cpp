#include "program/controls/sort_list.h"

#include <QHeaderView>

#include "program/controls/sort_key.h"

using namespace Qt::StringLiterals;

namespace {

/// A row that is compared by a key made once for each sort.
class Row : public QTreeWidgetItem
{
public:
    Row() : QTreeWidgetItem(UserType) {}

    bool operator<(const QTreeWidgetItem& other) const override
    {
        return key < static_cast<const Row&>(other).key;
    }
    QVariant data(int column, int role) const override
    {
        const QTreeWidget* list = treeWidget();
        if (column > 0 || role != Qt::DisplayRole || !isPlaced || !list)
            return QTreeWidgetItem::data(column, role);
        // The newest one has the highest number until the list is sorted.
        const int place = list->indexFromItem(this).row();
        const bool isSorted = list->header()->isSortIndicatorShown();
        return QString::number(isSorted ? place + 1 : list->topLevelItemCount() - place);
    }

    SortKey key;
    bool isPlaced = false; ///< by PlaceRow: its number is that of its place, which others change
};

} // namespace

std::vector<ListColumn> readListColumns(const QString& headings, bool* complete)
{
    std::vector<ListColumn> columns;
    bool hasWidth = true;
    for (const QString& column : headings.split(u';', Qt::SkipEmptyParts)) {
        const int width = column.section(u',', -1).toInt(&hasWidth);
        if (!hasWidth)
            break;
        columns.push_back({column.section(u',', 0, -2), width});
    }
    if (complete)
        *complete = hasWidth;
    return columns;
}

int columnAlignment(bool isNumber)
{
    return int((isNumber ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
}

void alignNumbers(QTreeWidgetItem& row, const std::vector<int>& numberColumns)
{
    for (const int column : numberColumns)
        row.setData(column, Qt::TextAlignmentRole, columnAlignment(true));
}

CSortListCtrl::CSortListCtrl(QWidget* parent) : SteadyColumns(parent)
{
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setAlternatingRowColors(true);
    setSelectionMode(ExtendedSelection);
    setColumnCount(0);
    header()->setSectionsClickable(true);
    header()->setStretchLastSection(true);
    connect(header(), &QHeaderView::sectionClicked, this, &CSortListCtrl::onHeaderClicked);
}

bool CSortListCtrl::SetHeadings(const QString& headings)
{
    clear();
    sortedColumn = -1;
    header()->setSortIndicatorShown(false);

    bool complete = true;
    const std::vector<ListColumn> columns = readListColumns(headings, &complete);
    setColumnCount(int(columns.size()));
    for (int i = 0; i < columnCount(); ++i) {
        headerItem()->setText(i, columns[size_t(i)].title);
        setColumnWidth(i, columns[size_t(i)].width);
    }
    alignNumbers(*headerItem(), numberColumns);
    return complete;
}

QTreeWidgetItem* CSortListCtrl::InsertItem(int row, const QStringList& texts)
{
    auto item = new Row;
    for (int column = 0; column < texts.size(); ++column)
        item->setText(column, texts[column]);
    alignNumbers(*item, numberColumns);
    const int top = verticalScrollBar()->value();
    insertTopLevelItem(row, item);
    if (row < top) {
        executeDelayedItemsLayout();
        verticalScrollBar()->setValue(top + 1);
    }
    if (header()->isSortIndicatorShown())
        header()->setSortIndicatorShown(isInOrder(row));
    return item;
}

void CSortListCtrl::RemoveItem(QTreeWidgetItem* row)
{
    const int top = verticalScrollBar()->value(), place = indexOfTopLevelItem(row);
    delete row;
    if (place < top) {
        executeDelayedItemsLayout();
        verticalScrollBar()->setValue(top - 1);
    }
}

void CSortListCtrl::SortColumn(int column, bool ascending)
{
    if (column < 0 || column >= columnCount() || !topLevelItemCount())
        return;
    sortedColumn = column;
    sortedAscending = ascending;
    for (int row = 0; row < topLevelItemCount(); ++row)
        static_cast<Row*>(topLevelItem(row))->key = SortKey(topLevelItem(row)->text(column), textOnly);
    header()->setSortIndicatorShown(true);
    sortItems(column, ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
    for (int row = 0; row < topLevelItemCount(); ++row)
        topLevelItem(row)->setText(0, QString::number(row + 1));
    emit sorted();
}

void CSortListCtrl::PlaceRow(QTreeWidgetItem* row)
{
    const int before = indexOfTopLevelItem(row), place = placeOf(row);
    if (place != before)
        move(before, place);
    static_cast<Row*>(row)->isPlaced = true;
    header()->setSortIndicatorShown(sortedColumn >= 0);
    viewport()->update(); // others have new numbers
}

/// Whether a new row stands right between its neighbours, which have their keys.
bool CSortListCtrl::isInOrder(int row) const
{
    QTreeWidgetItem* item = topLevelItem(row);
    static_cast<Row*>(item)->key = SortKey(item->text(sortedColumn), textOnly);
    const auto isBefore = [this](const QTreeWidgetItem* one, const QTreeWidgetItem* other) {
        return one && other && (sortedAscending ? *one < *other : *other < *one);
    };
    return !isBefore(item, topLevelItem(row - 1)) && !isBefore(topLevelItem(row + 1), item);
}

/// Where a row belongs among the others.
int CSortListCtrl::placeOf(QTreeWidgetItem* row) const
{
    if (sortedColumn < 0)
        return 0;
    static_cast<Row*>(row)->key = SortKey(row->text(sortedColumn), textOnly);
    int place = 0;
    for (int i = 0; i < topLevelItemCount(); ++i) {
        const QTreeWidgetItem* other = topLevelItem(i);
        if (other == row)
            continue;
        if (sortedAscending ? *row < *other : *other < *row)
            break;
        ++place;
    }
    return place;
}

void CSortListCtrl::move(int from, int to)
{
    const QSignalBlocker quiet(this); // for others, nothing else is chosen
    const int top = verticalScrollBar()->value();
    const bool isCurrent = topLevelItem(from) == currentItem(), isSelected = topLevelItem(from)->isSelected();
    QTreeWidgetItem* row = takeTopLevelItem(from);
    insertTopLevelItem(to, row);
    if (isCurrent)
        selectionModel()->setCurrentIndex(indexFromItem(row), QItemSelectionModel::NoUpdate);
    row->setSelected(isSelected);
    if (top == 0 && !isCurrent)
        return; // the view stays as it is, and thousands of rows need no new layout for each event
    executeDelayedItemsLayout();
    verticalScrollBar()->setValue(top + (to < top) - (from < top));
}

void CSortListCtrl::onHeaderClicked(int column)
{
    if (column > 0 || firstColumnSortable)
        SortColumn(column, column != sortedColumn || !sortedAscending);
}
