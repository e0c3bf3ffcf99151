#pragma once

#include "program/playback/playback_window.h"
#include "program/state/record_group.h"

class QHBoxLayout;

/// Plays what the recorder in a vehicle holds, beside the map: from a moment that was picked on the vehicle's
/// track, up to four cameras side by side. A double click enlarges one of them.
class CMapDlgPlayBack : public CCuDialog
{
    Q_OBJECT

public:
    CMapDlgPlayBack(CDunmarrowApp& app, QWidget* parent);

    /// The vehicle whose track is shown. Closes the window when it showed another one.
    void SetChannel(const VideoRequest& vehicle);
    /// Cameras that play move there, if it is on the same day; else those that have something from then on
    /// begin. Without any the window is closed, and a note tells why.
    void PlayRecords(const QDateTime& time);
    RecordGroup& group() { return recordings; }
    int windowCount() const { return count; }

    void ResetContent() override { close(); }

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void play(std::vector<RecordSearch::Recordings> found, const QDateTime& time);
    void enlarge(int window);

    CDunmarrowApp& app;
    VideoRequest vehicle;
    RecordGroup recordings;
    RecordSearch search;
    std::array<CDlgPlayBack*, RecordGroup::Size> windows{};
    int count = 0;
    QDate day;         ///< that is played
    int enlarged = -1; ///< -1: all are seen
    QSize otherSize;   ///< with all of them, or with one
};
