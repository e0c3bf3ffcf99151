#pragma once

#include "program/controls/cu_dialog.h"

class CDunmarrowApp;
class QTreeWidget;
class QTreeWidgetItem;

/// Asks for one area of the platform.
class CDlgShowArea : public CCuDialog
{
    Q_OBJECT

public:
    struct Area
    {
        QString id;   ///< empty: none was chosen
        QString path; ///< names from the top down, joined by back-slashes
    };
    /// The area of that id is checked at first.
    CDlgShowArea(const CDunmarrowApp& app, const QString& areaId, QWidget* parent);

    Area GetSelection() const;

private:
    void fill(const CDunmarrowApp& app, const QString& areaId);
    void keepOne(QTreeWidgetItem* item);

    QTreeWidget* tree;
    QTreeWidgetItem* chosen = nullptr;
};
