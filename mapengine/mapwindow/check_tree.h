#pragma once

#include <optional>

#include <QTreeWidget>

#include "mapengine/mapwindow/export.h"

/// A tree whose items may carry a check box of three states. What the operator checks, by click or by the
/// space key, goes to everything below; every item above shows whether all, some or nothing below it is
/// checked. An item has a check box once its check state is set; set the states of a new tree with
/// setCheckState.
///
/// Where the host allows it, the operator drags branches to other places of the tree.
class MAPWINDOW_EXPORT CMutiTreeCtrl : public QTreeWidget
{
    Q_OBJECT

public:
    explicit CMutiTreeCtrl(QWidget* parent = nullptr);

    /// Sets an item's state, that of every check box below it if asked, and recomputes those above.
    void SetItemState(QTreeWidgetItem* item, Qt::CheckState state, bool propagateToChildren);

    static bool hasCheckBox(const QTreeWidgetItem* item);

    void EnableDrop(bool on);

    struct Place
    {
        QTreeWidgetItem* parent = nullptr; ///< null: none
        QTreeWidgetItem* after = nullptr;  ///< null: the first one there
    };
    /// Moves an item with all that is below it to a place that is not in there itself. The boxes above both
    /// places follow.
    void MoveBranch(QTreeWidgetItem* item, const Place& place);
    /// Deletes an item with all that is below it. The boxes above follow.
    void DeleteBranch(QTreeWidgetItem* item);

signals:
    /// The operator checked or cleared an item; the others have followed.
    void itemChecked(QTreeWidgetItem* item);
    /// The operator dragged an item elsewhere.
    void branchMoved(QTreeWidgetItem* item);

protected:
    /// Where a branch goes that is dropped on another item: right behind it. Nothing where it must not go.
    virtual std::optional<Place> DealDragTree(QTreeWidgetItem* dragged, QTreeWidgetItem* target) const;

    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void startDrag(Qt::DropActions actions) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    QStringList mimeTypes() const override;
    QMimeData* mimeData(const QList<QTreeWidgetItem*>& items) const override;
    void paintEvent(QPaintEvent* event) override;

private:
    std::optional<Place> placeAt(const QPoint& mouse) const;
    QTreeWidgetItem* takeOut(QTreeWidgetItem* item);
    void updateAbove(QTreeWidgetItem* item);

    QPersistentModelIndex dragged;
    std::optional<QPoint> dragMouse; ///< while it drags something over the tree
};
