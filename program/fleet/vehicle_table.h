#pragma once

#include "program/views/popup_window.h"

class CListCtrlEx;
class CSortListCtrl;
class QGroupBox;
class QLabel;
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;

/// A directory of stations by nation, province and city, with made-up people at each and the locks in their
/// hands. Nothing of it is sent or stored, and no menu opens it.
class CVehicleTable : public PopupWindow
{
    Q_OBJECT

public:
    /// Reads the stations from a file.
    CVehicleTable(const QString& directory, QWidget* parent);

    /// The vehicle's position as it stands.
    void SetVehicle(const QString& position);

    void ReloadTexts() override;

private:
    void LoadVehicleTree();
    void showStation(const QTreeWidgetItem* station);
    void showLocks(const QString& number);

    const QString directory;
    QGroupBox* positionGroup;
    QLabel* positionText;
    QGroupBox* treeGroup;
    QTreeWidget* tree;
    QGroupBox* stationGroup;
    CSortListCtrl* people;
    CListCtrlEx* locks;
    QPushButton* applyButton;
};
