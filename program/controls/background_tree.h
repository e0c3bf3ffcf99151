#pragma once

#include <QTreeWidget>

/// A tree of few names in high rows, those at the top bold: what a window shows beside it.
class CTreeCtrlBT : public QTreeWidget
{
    Q_OBJECT

public:
    explicit CTreeCtrlBT(QWidget* parent = nullptr);

    /// Adds an item behind its siblings, at the top without a parent. The picture is one of the skin's.
    QTreeWidgetItem* InsertBitmapItem(QTreeWidgetItem* parent, const QString& text, const QString& picture);
};
