#pragma once

#include <deque>

#include <QTimer>

#include "program/live/live_window.h"
#include "program/views/window_grid.h"

/// The live windows of the live page. It follows the device list, alarms and locks by itself; the page embeds
/// it and tells it what the operator opens.
class CMngPreview : public GridOf<CDlgPreview>
{
    Q_OBJECT

public:
    static constexpr int Windows = 25;

    explicit CMngPreview(CDunmarrowApp& app);

    /// In the selected window, as after a double click in the device tree. While that one records, the next
    /// that doesn't is selected and takes the channel.
    void OpenChannel(const VideoRequest& channel);
    /// Side by side from the first window on, one after the other; those beyond the last window are left out.
    /// Windows that record are passed over, here and below.
    void OpenChannels(const std::vector<VideoRequest>& channels);
    /// In the windows of the page that is in view.
    void FillPage(const std::vector<VideoRequest>& channels);
    /// Whether a window shows the channel.
    bool IsOpen(const DeviceId& channel) const;
    void StopAllVideo();
    /// Leaves those that record.
    void StopIdleVideo();
    bool HasIdleVideo() const;

    /// Pictures are pressed to steer their cameras.
    void SetScreenPtz(bool on);
    bool isScreenPtz() const { return screenPtz; }

    void ResetContent() override { StopAllVideo(); }
    /// Hidden, the grid ends its videos but those that record: when the live page goes, or shows something
    /// else in its place.
    void OnShowPage(bool shown) override;

private:
    /// The first window does, while all are empty.
    void adviseNewcomers();
    bool selectNextIdle();
    void openNext();
    void tellClosed(const QString& channel);
    void followDevices();

    CDunmarrowApp& app;
    bool screenPtz = false;

    QTimer opening; ///< while channels wait to be opened
    std::deque<VideoRequest> toOpen;
    int nextWindow = 0;

    QStringList closed; ///< by themselves, shortly one after the other
    std::chrono::milliseconds lastClosed{0};
};
