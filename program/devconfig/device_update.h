#pragma once

#include "program/devconfig/upgrade_list.h"
#include "program/views/settings_page.h"
#include "support/http/ftp.h"

class DeviceTreeView;
class EmptyNote;
class QComboBox;
class QGroupBox;
class QLabel;
class QPushButton;
class QTreeView;

/// Upgrades the firmware of the devices ticked in its tree.
class CDeviceUpdate : public SettingsPage
{
    Q_OBJECT

public:
    explicit CDeviceUpdate(CDunmarrowApp& app);

    void ReloadTexts() override;
    void ResetContent() override;

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void listFolders();
    void listFiles();
    /// Puts what the server has into a box, whose first entry stays, and keeps the choice if it is still
    /// there.
    void fill(QComboBox* box, const FtpListing& listing, bool folders);
    void choose();
    void openRowMenu(const QPoint& position);

    CDunmarrowApp& app;
    UpgradeList upgrades;
    DeviceTreeView* tree;
    QGroupBox* firmwareGroup;
    QLabel* folderLabel;
    QComboBox* folder;
    QLabel* fileLabel;
    QComboBox* file;
    QPushButton* refreshButton;
    QPushButton* startButton;
    QLabel* status; ///< why the server's files are not there
    QTreeView* list;
    EmptyNote* emptyNote;
    BackgroundRequest folders;
    BackgroundRequest files;
};
