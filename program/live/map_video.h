#pragma once

#include "program/controls/cu_dialog.h"
#include "program/views/video_view.h"

class CPngButton;

/// Up to four cameras of one device side by side, below a strip that says when they close. A double click
/// enlarges one of them.
class CMapDlgPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CMapDlgPreview(CDunmarrowApp& app);

    /// Opens those of the device's first four cameras whose bits are set. An alarm's video closes after a
    /// minute. False when there is nothing to open.
    bool OpenVideo(const DeviceId& device, int channels, bool alarm);
    void CloseVideo();
    bool isOpen() const { return count > 0; }
    int paneCount() const { return count; }
    const VideoView* pane(int index) const { return panes.at(size_t(index)); }
    /// Of the vehicle and its stream.
    const QString& title() const { return name; }
    bool isEnlarged() const { return enlarged >= 0; }

    void ReloadTexts() override;

signals:
    /// The time is over, or the operator closed it.
    void closed(const DeviceId& device);
    void enlargedChanged();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    static constexpr int Panes = 4;

    /// Of the device's first four cameras those wanted, as bits, each in the stream that the settings prefer
    /// if it has that one.
    std::vector<VideoRequest> chooseChannels(const std::vector<DEVICE_NODE>& nodes, int wanted);
    void followDevices();
    void end();
    void layOut();

    CDunmarrowApp& app;
    std::array<VideoView*, Panes> panes{};
    CPngButton* closeButton;
    int count = 0;     ///< panes in use
    int enlarged = -1; ///< the pane that is shown alone
    QString name;
    bool isAlarm = false;
    std::chrono::milliseconds closesAt{0};
    QTimer closing; ///< while the countdown runs
};
