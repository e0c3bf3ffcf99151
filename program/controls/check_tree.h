#pragma once

#include <QTreeWidget>

/// A tree whose items may carry a check box of three states. What the operator checks, by click or by the
/// space key, goes to everything below; every item above shows whether all, some or nothing below it is
/// checked. An item has a check box once its check state is set; set the states of a new tree with
/// setCheckState.
class CMutiTreeCtrl : public QTreeWidget
{
    Q_OBJECT

public:
    explicit CMutiTreeCtrl(QWidget* parent = nullptr);

    /// Sets an item's state, that of every check box below it if asked, and recomputes those above.
    void SetItemState(QTreeWidgetItem* item, Qt::CheckState state, bool propagateToChildren);

    static bool hasCheckBox(const QTreeWidgetItem* item);

signals:
    /// The operator checked or cleared an item; the others have followed.
    void itemChecked(QTreeWidgetItem* item);
};
