#pragma once

#include "program/playback/search_pane.h"

/// The left pane of the picture page: of which camera, server and day pictures are to be shown.
class CLeftPlayBackPic : public SearchPane
{
    Q_OBJECT

public:
    explicit CLeftPlayBackPic(CDunmarrowApp& app);

    /// Vehicles have no pictures of their own.
    std::optional<VideoRequest> selected() const override;

protected:
    std::vector<VideoRequest> scannedChannels() const override;
    int scannedTypes() const override { return VodType::Pictures; }
};
