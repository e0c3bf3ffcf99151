#include "program/playback/left_playback_pic.h"

#include <QComboBox>

CLeftPlayBackPic::CLeftPlayBackPic(CDunmarrowApp& app) : SearchPane(app, DeviceModel::Contents::Cameras)
{
    addField(1078, serverList);
    ReloadTexts();
}

std::optional<VideoRequest> CLeftPlayBackPic::selected() const
{
    const auto device = SearchPane::selected();
    return device && device->isVideo() ? device : std::nullopt;
}

std::vector<VideoRequest> CLeftPlayBackPic::scannedChannels() const
{
    const auto channel = selected();
    return channel ? std::vector{*channel} : std::vector<VideoRequest>();
}
