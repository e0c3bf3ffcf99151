#pragma once

#include "program/devconfig/device_page.h"
#include "program/views/settings_window.h"

class QPushButton;

/// The settings of one device, page by page.
class CPageRemoteParam : public SettingsWindow
{
    Q_OBJECT

public:
    explicit CPageRemoteParam(QWidget* parent);

    /// Adds a page below the group of that text.
    void addPage(quint32 group, DevicePage* page);
    /// The page that is shown for every device that is opened.
    void setStartPage(DevicePage* page) { start = page; }

    /// Shows the settings of this device instead of those of another, unless the operator wants to send these
    /// first.
    void OpenDevice(const VideoRequest& device);

    void ReloadTexts() override;

private:
    DevicePage* page() const { return static_cast<DevicePage*>(shownPage()); }
    void showTitle();
    void showState();

    VideoRequest device;
    DevicePage* start = nullptr;
    QLabel* status;
    QPushButton* query;
    QPushButton* set;
};
