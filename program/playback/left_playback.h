#pragma once

#include "program/playback/search_pane.h"

class CCheckComboBox;
class QTimeEdit;

/// The left pane of the record page: of which vehicle, cameras and time recordings are to be played, and from
/// where.
class CLeftPlayBack : public SearchPane
{
    Q_OBJECT

public:
    explicit CLeftPlayBack(CDunmarrowApp& app);

    /// What is looked for: the track, recordings, or both.
    void SetSearchMode(bool track, bool recordings);
    /// The track is among the channels chosen.
    bool wantsTrack() const;

    RecordPlace place() const override;
    /// Those of a device that are to be played, four at most.
    std::vector<VideoRequest> cameras(const VideoRequest& device) const;
    /// Nothing is ticked.
    bool wantsNothing() const;
    QDateTime from() const;
    QDateTime to() const;

    void ReloadTexts() override;

protected:
    std::vector<VideoRequest> scannedChannels() const override;
    int scannedTypes() const override { return VodType::Recordings; }
    quint32 scanFailure(VodResult result) const override;
    bool usesStorage() const override;

private:
    void nameChannels();

    bool hasTrack = false;
    bool hasRecordings = true;
    QComboBox* location;
    CCheckComboBox* channels;
    QTimeEdit* fromTime;
    QTimeEdit* toTime;
};
