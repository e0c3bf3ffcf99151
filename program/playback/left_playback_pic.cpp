#include "program/playback/left_playback_pic.h"

#include <QComboBox>

CLeftPlayBackPic::CLeftPlayBackPic(CDunmarrowApp& app) : SearchPane(app, DeviceModel::Contents::Cameras)
{
    addField(1078, serverList);
    ReloadTexts();
}

std::vector<VideoRequest> CLeftPlayBackPic::scannedChannels() const
{
    const auto channel = selected();
    return channel && channel->isVideo() ? std::vector{*channel} : std::vector<VideoRequest>();
}
