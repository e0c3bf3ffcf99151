#include "program/controls/check_list.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QSignalBlocker>

#include "program/controls/sort_list.h"
#include "program/controls/theme.h"

namespace {
constexpr int checkBefore = Qt::UserRole + 1; ///< of a row whose box was taken away

bool hasBox(const QTreeWidgetItem* row)
{
    return row->flags().testFlag(Qt::ItemIsUserCheckable);
}
} // namespace

CCheckListCtrl::CCheckListCtrl(QWidget* parent) : SteadyColumns(parent), all(new QCheckBox(header()))
{
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setAlternatingRowColors(true);
    header()->setStretchLastSection(true);

    all->setFocusPolicy(Qt::NoFocus);
    const auto place = [this] { all->move(5 - horizontalScrollBar()->value(), 5); };
    connect(horizontalScrollBar(), &QScrollBar::valueChanged, this, place);
    place();
    connect(all, &QCheckBox::clicked, this, &CCheckListCtrl::setAllChecked);
    connect(this, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem*, int column) {
        if (column != 0)
            return;
        all->setChecked(areAllChecked());
        emit checksChanged();
    });
    connect(model(), &QAbstractItemModel::rowsRemoved, this, [this] { all->setChecked(areAllChecked()); });
}

void CCheckListCtrl::SetHeadings(const QString& headings)
{
    constexpr int boxWidth = 20;
    const std::vector<ListColumn> columns = readListColumns(headings);
    setColumnCount(int(columns.size()));
    for (int i = 0; i < columnCount(); ++i) {
        headerItem()->setText(i, columns[size_t(i)].title);
        setColumnWidth(i, columns[size_t(i)].width + (i == 0 ? boxWidth : 0));
    }
    alignNumbers(*headerItem(), numberColumns);
}

QTreeWidgetItem* CCheckListCtrl::addRow(const QStringList& texts)
{
    return addRows({texts}, false).first();
}

QList<QTreeWidgetItem*> CCheckListCtrl::addRows(const std::vector<QStringList>& texts, bool checked)
{
    QList<QTreeWidgetItem*> items;
    for (const QStringList& row : texts) {
        auto item = new QTreeWidgetItem(row);
        alignNumbers(*item, numberColumns);
        item->setCheckState(0, checked ? Qt::Checked : Qt::Unchecked);
        items.append(item);
    }
    addTopLevelItems(items);
    all->setChecked(checked && areAllChecked());
    return items;
}

void CCheckListCtrl::setAllChecked(bool checked)
{
    {
        const QSignalBlocker oneSignal(this);
        for (int row = 0; row < topLevelItemCount(); ++row) {
            QTreeWidgetItem* item = topLevelItem(row);
            item->setData(0, hasBox(item) ? int(Qt::CheckStateRole) : checkBefore,
                          checked ? Qt::Checked : Qt::Unchecked);
        }
    }
    all->setChecked(areAllChecked());
    viewport()->update();
    emit checksChanged();
}

bool CCheckListCtrl::areAllChecked() const
{
    size_t boxes = 0;
    for (int row = 0; row < topLevelItemCount(); ++row)
        boxes += hasBox(topLevelItem(row));
    return boxes && checkedRows().size() == boxes;
}

void CCheckListCtrl::allowChecks(const std::function<bool(const QTreeWidgetItem* row)>& isAllowed)
{
    const std::vector<int> before = checkedRows();
    {
        const QSignalBlocker oneSignal(this);
        for (int row = 0; row < topLevelItemCount(); ++row) {
            QTreeWidgetItem* item = topLevelItem(row);
            const bool allowed = isAllowed(item);
            if (allowed == hasBox(item))
                continue;
            if (!allowed)
                item->setData(0, checkBefore, item->checkState(0));
            item->setFlags(item->flags().setFlag(Qt::ItemIsUserCheckable, allowed));
            item->setData(0, Qt::CheckStateRole, allowed ? item->data(0, checkBefore) : QVariant());
            for (int column = 0; column < columnCount(); ++column)
                item->setData(column, Qt::ForegroundRole, allowed ? QVariant() : QColor(Theme::offLine));
        }
    }
    all->setChecked(areAllChecked());
    viewport()->update();
    if (checkedRows() != before)
        emit checksChanged();
}

std::vector<int> CCheckListCtrl::checkedRows() const
{
    std::vector<int> rows;
    for (int row = 0; row < topLevelItemCount(); ++row) {
        if (topLevelItem(row)->checkState(0) == Qt::Checked)
            rows.push_back(row);
    }
    return rows;
}
