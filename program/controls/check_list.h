#pragma once

#include <functional>
#include <vector>

#include <QTreeWidget>

#include "program/controls/steady_columns.h"

class QCheckBox;

/// A table whose rows have check boxes, with one more in the header that checks all of them or none.
class CCheckListCtrl : public SteadyColumns<QTreeWidget>
{
    Q_OBJECT

public:
    explicit CCheckListCtrl(QWidget* parent = nullptr);

    /// The first column numbers the rows. Tell those that hold other numbers before there are headings.
    void setNumberColumns(std::vector<int> columns) { numberColumns = std::move(columns); }
    /// Names the columns, "heading,width;heading,width;..." as language files hold them. Rows stay.
    void SetHeadings(const QString& headings);
    QTreeWidgetItem* addRow(const QStringList& texts);
    /// The same for many, of which nothing is told.
    QList<QTreeWidgetItem*> addRows(const std::vector<QStringList>& texts, bool checked);

    void setAllChecked(bool checked);
    bool areAllChecked() const; ///< of those that can be; false without any
    /// Only these rows can be checked from now on. The others look faint and have no box; it comes back as it
    /// was.
    void allowChecks(const std::function<bool(const QTreeWidgetItem* row)>& isAllowed);
    /// Rows from the top, the first being 0.
    std::vector<int> checkedRows() const;

signals:
    /// A row was checked or cleared, or all of them.
    void checksChanged();

private:
    std::vector<int> numberColumns{0};
    QCheckBox* all;
};
