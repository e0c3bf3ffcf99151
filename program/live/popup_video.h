#pragma once

#include "program/live/map_video.h"

class QTreeWidget;

/// The cameras of a device that had an alarm, or that was picked on the map, in a window of their own, beside
/// a list of all the devices that had one since it opened. It never takes the focus.
class CDlgPopupVideo : public CCuDialog
{
    Q_OBJECT

public:
    CDlgPopupVideo(CDunmarrowApp& app, QWidget* parent);

    /// An alarm waits in the list while another device is shown; anything else is shown at once. Nothing
    /// happens for devices off line. Cameras 1 to 4 are bits.
    void ShowDevice(const DeviceId& device, int channels, bool alarm);
    /// The device needs no more attention: the next one is shown, or the window closes.
    void RemoveAlarm(const DeviceId& device);

    void ReloadTexts() override;
    void ResetContent() override { close(); }

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    struct Row
    {
        DeviceId device;
        QString name;
        bool alarm = false;
    };
    static constexpr int allChannels = 0xF;

    std::vector<Row>::iterator find(const DeviceId& device);
    void play(const Row& row, int channels);
    void fillList();
    void exchangeSizes();
    void setSizeInView(QSize wanted);

    CDunmarrowApp& app;
    CMapDlgPreview* video;
    QTreeWidget* list;
    std::vector<Row> rows;
    QSize otherSize; ///< of the window when one camera is enlarged, or when none is any more
};
