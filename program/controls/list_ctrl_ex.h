#pragma once

#include <map>

#include <QTableWidget>

/// A table whose columns hold texts, check boxes, radio buttons, choices, editable texts or progress bars.
/// One click on a cell uses it. Sorting takes everything about a cell along.
class CListCtrlEx : public QTableWidget
{
    Q_OBJECT

public:
    explicit CListCtrlEx(QWidget* parent = nullptr);

    enum class CellKind
    {
        Text,
        Check,
        Radio,
        Choice,
        Edit,
        Progress
    };
    enum class SortKind
    {
        Text,
        Number ///< by the whole part; texts that are no numbers sort as texts
    };
    void InsertColumnEx(int column, const QString& heading, int width, CellKind kind,
                        SortKind sortKind = SortKind::Text);
    /// A row with the texts of its cells.
    void InsertItem(int row, const QStringList& texts);
    void DeleteAllItems() { setRowCount(0); }

    void SetCellEnabled(int row, int column, bool enabled);
    bool IsCellEnabled(int row, int column) const;
    /// Of radio buttons only one of a group is checked, which cannot be cleared. A column is one group.
    void SetCellCheck(int row, int column, bool checked);
    bool GetCellCheck(int row, int column) const;
    void SetCellGroup(int row, int column, int group);
    void SetCellList(int row, int column, const QStringList& choices);
    /// Characters that can be typed; all when empty.
    void SetCellCharacters(int row, int column, const QString& characters);
    void SetCellProgress(int row, int column, int position, int maximum);

    /// Progress bars show their percentage instead of their text.
    void setPercentShown(bool shown);
    /// A click on a heading sorts the rows, the next one the other way round.
    void setSortedByHeader(bool sorted) { sortedByHeader = sorted; }

    CellKind kind(int column) const;

signals:
    /// A check box or radio button was set.
    void checkChanged(int row, int column, bool checked);
    /// The operator chose or typed another text.
    void cellEdited(int row, int column, const QString& text);

private:
    struct Column
    {
        CellKind kind = CellKind::Text;
        SortKind sortKind = SortKind::Text;
        bool ascending = true; ///< as it was sorted last
    };
    void use(int row, int column);
    void sortBy(int column);

    std::vector<Column> columns;
    bool sortedByHeader = false;
};
