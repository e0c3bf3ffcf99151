#pragma once

#include <QTimer>

#include "program/state/dunmarrow_app.h"
#include "program/state/recorded_channel.h"
#include "program/views/grid_window.h"

class PlayerSurface;

/// Shows the recordings of one channel, and tells how they go. The group plays them, and ends before its
/// windows.
class CDlgPlayBack : public GridWindow
{
    Q_OBJECT

public:
    CDlgPlayBack(CDunmarrowApp& app, RecordedChannel& channel);

    RecordedChannel& channel() { return recorded; }
    const VideoRequest& GetVideoRequest() const override { return recorded.recordings().channel; }

    void SetSound(bool on) override { recorded.setSound(on); }
    void ToggleClipRecording();
    void CaptureSnapshot();
    /// Says that recordings are looked for.
    void ShowSearch();
    /// The track goes on where there are no recordings any more, or not.
    void SetBeyondRecordings(bool beyond);
    /// While it is empty, it says how to open recordings, or not.
    void SetAdvising(bool advises);

    void ReloadTexts() override;

signals:
    void clipChanged();

protected:
    void writeStrip(StripWriter& strip) const override;

private:
    CDlgPlayBack(CDunmarrowApp& app, RecordedChannel& channel, PlayerSurface* view);
    void showState();
    void showNothing();
    void tellClip(const QString& camera, const QString& path, bool complete);

    CDunmarrowApp& app;
    RecordedChannel& recorded;
    PlayerSurface* const view;
    std::shared_ptr<void> clip; ///< while one is being written
    bool isBeyond = false;
    bool isAdvising = false;
    QTimer regainedNote; ///< as long as the strip says that the connection is back
};
