/*
 * Keeps log lines in a table model and shows them in a table view with a note for the empty state.
 * LogList passes each change to LogModel, which announces it to the view, and reports clicks on
 * rows that have a place as placeClicked. SetHeadings has to come before the lines, as it sets the
 * columns and drops what is listed.
 */
#include "program/alarmlog/log_list.h"

#include <QAbstractTableModel>

#include "program/controls/empty_note.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

class LogModel : public QAbstractTableModel
{
public:
    using QAbstractTableModel::QAbstractTableModel;

    // Lines are laid out for the columns they came with, so new columns drop them.
    void setColumns(std::vector<ListColumn> next)
    {
        beginResetModel();
        columns = std::move(next);
        lines.clear();
        endResetModel();
    }
    void add(std::vector<LogLine> more)
    {
        // Qt expects the last new row not to lie before the first, which an empty batch would
        // break. With 5 lines held, 3 more are announced as rows 5 to 7.
        if (more.empty())
            return;
        beginInsertRows({}, int(lines.size()), int(lines.size() + more.size()) - 1);
        lines.insert(lines.end(), std::make_move_iterator(more.begin()), std::make_move_iterator(more.end()));
        endInsertRows();
    }
    void removeAll()
    {
        beginResetModel();
        lines.clear();
        endResetModel();
    }
    const LogLine& line(int row) const { return lines[size_t(row)]; }
    // The row and the column must exist; neither is checked.
    void setText(int row, int column, const QString& text)
    {
        lines[size_t(row)].texts[column] = text;
        emit dataChanged(index(row, column), index(row, column));
    }

    int rowCount(const QModelIndex& parent = {}) const override
    {
        // Qt may ask for the children of a cell as well; a table has none.
        return parent.isValid() ? 0 : int(lines.size());
    }
    int columnCount(const QModelIndex& parent = {}) const override
    {
        return parent.isValid() ? 0 : int(columns.size());
    }
    QVariant data(const QModelIndex& index, int role) const override
    {
        const LogLine& line = lines[size_t(index.row())];
        // value() gives an empty text for a line with fewer texts than columns and, below, an
        // empty icon for a number beyond the images.
        if (role == Qt::DisplayRole || role == Qt::ToolTipRole)
            return line.texts.value(index.column());
        if (role == Qt::TextAlignmentRole)
            return columnAlignment(index.column() == 0);
        if (role == Qt::DecorationRole && index.column() == 0 && line.image >= 0)
            return images.value(line.image);
        return {};
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        // The cast makes a negative section a huge number, so one comparison covers both ends.
        if (orientation != Qt::Horizontal || size_t(section) >= columns.size())
            return {};
        if (role == Qt::TextAlignmentRole)
            return columnAlignment(section == 0);
        return role == Qt::DisplayRole ? columns[size_t(section)].title : QVariant();
    }

private:
    const QList<QIcon> images = LoadSkinIcons(u"carlist.bmp"_s, 18);
    std::vector<ListColumn> columns;
    std::vector<LogLine> lines;
};

LogList::LogList() : lines(new LogModel(this))
{
    setModel(lines);
    setIconSize({18, 16});
    note = new EmptyNote(this, u"Empty_Search.png"_s);
    // A double click reaches placeClicked twice: first with false for its first click, then with
    // true.
    connect(this, &QTableView::clicked, this, [this](const QModelIndex& index) { click(index, false); });
    connect(this, &QTableView::doubleClicked, this, [this](const QModelIndex& index) { click(index, true); });
    setAsked(false);
}

void LogList::SetHeadings(const QString& headings)
{
    const std::vector<ListColumn> columns = readListColumns(headings);
    lines->setColumns(columns);
    // Widths can be set only once the model has its columns.
    for (size_t i = 0; i < columns.size(); ++i)
        setColumnWidth(int(i), columns[i].width);
    setAsked(false);
}

void LogList::add(std::vector<LogLine> more)
{
    lines->add(std::move(more));
}

void LogList::setText(int row, int column, const QString& text)
{
    lines->setText(row, column, text);
}

void LogList::clear()
{
    lines->removeAll();
}

int LogList::count() const
{
    return lines->rowCount();
}

void LogList::setAsked(bool asked)
{
    note->setTexts(LoadText(1570), LoadText(asked ? 1572 : 1571));
}

void LogList::click(const QModelIndex& index, bool twice)
{
    if (const auto& place = lines->line(index.row()).place)
        emit placeClicked(*place, twice);
}
