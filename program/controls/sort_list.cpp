#include "program/controls/sort_list.h"

#include <tuple>

#include <QHeaderView>
#include <QRegularExpression>

#include "program/controls/pinyin.h"

using namespace Qt::StringLiterals;

namespace {

/// Where a cell's text stands among others.
struct SortKey
{
    enum Kind
    {
        Number,
        Address,
        Date,
        Text
    };
    Kind kind = Text;
    double value = 0; ///< of a number, an address or a date
    QString initials;

    bool operator<(const SortKey& other) const
    {
        return std::tie(kind, value, initials) < std::tie(other.kind, other.value, other.initials);
    }
};

SortKey sortKey(const QString& text, bool textOnly)
{
    static const QRegularExpression number(u"^\\d*\\.?\\d*$"_s);
    static const QRegularExpression address(u"^(\\d{1,3})\\.(\\d{1,3})\\.(\\d{1,3})\\.(\\d{1,3})$"_s);
    static const QRegularExpression date(u"^(\\d\\d)-(\\d\\d)-(\\d{4})$"_s);

    if (!textOnly) {
        if (number.match(text).hasMatch())
            return {SortKey::Number, text.toDouble(), {}}; // 0 for an empty text
        if (const auto part = address.match(text); part.hasMatch()) {
            double value = 0;
            for (int i = 1; i <= 4; ++i)
                value = value * 1000 + part.captured(i).toInt();
            return {SortKey::Address, value, {}};
        }
        if (const auto part = date.match(text); part.hasMatch())
            return {SortKey::Date,
                    part.captured(3).toDouble() * 10000 + part.captured(2).toInt() * 100 +
                        part.captured(1).toInt(),
                    {}};
    }
    return {SortKey::Text, 0, GetPinyinInitials(text)};
}

/// A row that is compared by a key made once for each sort.
class Row : public QTreeWidgetItem
{
public:
    Row() : QTreeWidgetItem(UserType) {}

    bool operator<(const QTreeWidgetItem& other) const override
    {
        return key < static_cast<const Row&>(other).key;
    }

    SortKey key;
};

} // namespace

CSortListCtrl::CSortListCtrl(QWidget* parent) : QTreeWidget(parent)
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

    QStringList titles;
    QList<int> widths;
    bool complete = true;
    for (const QString& column : headings.split(u';', Qt::SkipEmptyParts)) {
        const int width = column.section(u',', -1).toInt(&complete);
        if (!complete)
            break;
        titles.append(column.section(u',', 0, -2));
        widths.append(width);
    }
    setColumnCount(int(titles.size()));
    setHeaderLabels(titles);
    for (int i = 0; i < widths.size(); ++i)
        setColumnWidth(i, widths[i]);
    return complete;
}

QTreeWidgetItem* CSortListCtrl::InsertItem(int row, const QStringList& texts)
{
    auto item = new Row;
    for (int column = 0; column < texts.size(); ++column)
        item->setText(column, texts[column]);
    insertTopLevelItem(row, item);
    return item;
}

void CSortListCtrl::SortColumn(int column, bool ascending)
{
    if (column < 0 || column >= columnCount() || !topLevelItemCount())
        return;
    sortedColumn = column;
    sortedAscending = ascending;
    for (int row = 0; row < topLevelItemCount(); ++row)
        static_cast<Row*>(topLevelItem(row))->key = sortKey(topLevelItem(row)->text(column), textOnly);
    header()->setSortIndicatorShown(true);
    sortItems(column, ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
    for (int row = 0; row < topLevelItemCount(); ++row)
        topLevelItem(row)->setText(0, QString::number(row + 1));
    emit sorted();
}

void CSortListCtrl::onHeaderClicked(int column)
{
    if (column > 0 || firstColumnSortable)
        SortColumn(column, column != sortedColumn || !sortedAscending);
}
