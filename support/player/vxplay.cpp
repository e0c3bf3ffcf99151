#include "support/player/vxplay.h"

#include "support/player/play_wnd.h"
#include "support/player/player.h"

void VxPlayInitPlayLib()
{
    provideSoundDevices();
}

VxPlayHandle VxPlayCreatePlayInstance()
{
    return Decoder::isAvailable(VxCodec::H264) ? std::make_shared<VxPlayer>() : nullptr;
}

void VxPlayDestroyPlayInstance(const VxPlayHandle& player)
{
    player->close();
}

void VxPlayInputNetFrame(const VxPlayHandle& player, QByteArrayView frame)
{
    player->input(frame);
}

void VxPlaySetPlayWnd(const VxPlayHandle& player, VxPlayWnd* window)
{
    player->addWindow(window);
}

void VxPlayDelPlayWnd(const VxPlayHandle& player, VxPlayWnd* window)
{
    player->removeWindow(window);
}

void VxPlayStartPlay(const VxPlayHandle& player)
{
    player->start();
}

void VxPlayStopPlay(const VxPlayHandle& player)
{
    player->stop();
}

void VxPlaySetPlayMode(const VxPlayHandle& player, VxPlayMode mode)
{
    player->setPaused(mode == VxPlayMode::Pause);
}

void VxPlaySetCushionRange(const VxPlayHandle& player, std::chrono::milliseconds cushion)
{
    player->setCushion(cushion);
}

void VxPlayRenderActualProportion(const VxPlayHandle& player, bool keep)
{
    player->setKeepProportions(keep);
}

void VxPlayAdjustViewArea(const VxPlayHandle& player, QMargins margins)
{
    player->setViewArea(margins);
}

QSize VxPlayGetPlayPicSize(const VxPlayHandle& player)
{
    return player->pictureSize();
}

qint64 VxPlayGetCurPlayedTime(const VxPlayHandle& player)
{
    return player->pictureTime();
}

bool VxPlayCapturePicture(const VxPlayHandle& player, const QString& path)
{
    return player->capture(path);
}

void VxPlaySetOsdString(const VxPlayHandle& player, int line, const VxPlayOsd& osd)
{
    player->setText(line, osd);
}

void VxPlayRemoveOsdstring(const VxPlayHandle& player, int line)
{
    player->removeText(line);
}

void VxPlayRegisterDrawFun(const VxPlayHandle& player, VxPlayWnd* window, VxPlayDrawFun draw)
{
    player->setDraw(window, std::move(draw));
}

void VxPlayOpenSound(const VxPlayHandle& player)
{
    player->openSound();
}

void VxPlayCloseSound(const VxPlayHandle& player)
{
    player->closeSound();
}

void VxPlaySetPlayVolume(int volume)
{
    SoundOutput::volume = std::clamp(volume, 0, 100);
}

bool VxPlayStartDualTalk(const VxPlayHandle& player, std::function<void(const QByteArray&)> captured)
{
    return player->startTalk(std::move(captured));
}

void VxPlayStopDualTalk(const VxPlayHandle& player)
{
    player->stopTalk();
}

bool VxPlayStartlocalrecord(const VxPlayHandle& player, const QString& path, VxPlayFileType type,
                            std::function<void(const QString&)> failed)
{
    return player->startRecord(path, type, std::move(failed));
}

bool VxPlaySwitchRecordFile(const VxPlayHandle& player, const QString& path)
{
    return player->switchRecord(path);
}

bool VxPlayStoplocalrecord(const VxPlayHandle& player)
{
    return player->stopRecord();
}
