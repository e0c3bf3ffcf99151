/*
 * Offers the player library as free functions over shared handles. Calls with a player handle go
 * on to the player, which does the work and the locking. A master adds a shared clock to a list of
 * players: joining gives the player that clock, a jump reaches the players and then the clock, and
 * speed and pause act on the clock alone. The file class at the end writes recordings without any
 * player.
 */
#include "support/player/vxplay.h"

#include "support/player/media_file.h"
#include "support/player/play_clock.h"
#include "support/player/play_wnd.h"
#include "support/player/player.h"

// Has to come before sound or talk is opened, since opening a device goes through the factories
// set here.
void VxPlayInitPlayLib()
{
    provideSoundDevices();
}

VxPlayHandle VxPlayCreatePlayInstance()
{
    // The caller has to check for null before using the handle, as the other functions dereference
    // it at once.
    return Decoder::isAvailable(VxCodec::H264) ? std::make_shared<VxPlayer>() : nullptr;
}

void VxPlayDestroyPlayInstance(const VxPlayHandle& player)
{
    // Closes the player even while other copies of the handle exist; its memory goes with the last
    // of them.
    player->close();
}

bool VxPlayInputNetFrame(const VxPlayHandle& player, QByteArrayView frame)
{
    return player->input(frame);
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
    // A single player knows only paused or not, so every mode except Pause lets it run. Speeds
    // need a master.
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
    // The range matters to the mixing, which multiplies by this value and divides by 100: more
    // than 100 could exceed 16 bits. As the value is atomic, running outputs take it up with their
    // next request for samples.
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

/// Used by the thread that leads the group; its players and its clock have locks of their own.
class VxPlayGroup
{
public:
    // Players share ownership of the clock, so it can outlive the group. The group holds its
    // players weakly and doesn't keep them alive.
    const std::shared_ptr<PlayClock> clock = std::make_shared<PlayClock>();
    std::vector<std::weak_ptr<VxPlayer>> players;
};

VxPlayMaster VxPlayCreateMaster()
{
    return std::make_shared<VxPlayGroup>();
}

void VxPlayAddSyncPlayInstance(const VxPlayMaster& master, const VxPlayHandle& player)
{
    // Ended players are dropped here, which keeps the list from growing as players come and go.
    std::erase_if(master->players, [](const auto& other) { return other.expired(); });
    master->players.push_back(player);
    player->setClock(master->clock);
}

// Players get the time in full microseconds, as they compare it with recorded frames, while the
// clock takes whole milliseconds: 1,500,999 becomes 1,500. The flag goes to the clock alone and
// tells a jump into a gap from an ordinary one.
static void jump(const VxPlayMaster& master, qint64 time, bool stays)
{
    for (const auto& member : master->players) {
        if (const auto player = member.lock())
            player->awaitJump(time);
    }
    master->clock->jump(std::chrono::milliseconds(time / 1000), stays);
}

void VxPlayJump(const VxPlayMaster& master, qint64 time)
{
    jump(master, time, false);
}

void VxPlayJumpIntoGap(const VxPlayMaster& master, qint64 time)
{
    jump(master, time, true);
}

// Leaves the clock alone, so the other players of a group are not moved.
void VxPlayJump(const VxPlayHandle& player, qint64 time)
{
    player->awaitJump(time);
}

void VxPlaySetPlayMode(const VxPlayMaster& master, VxPlayMode mode)
{
    constexpr std::pair<VxPlayMode, double> speeds[] = {
        {VxPlayMode::Normal, 1},      {VxPlayMode::Half, 1. / 2}, {VxPlayMode::Quarter, 1. / 4},
        {VxPlayMode::Eighth, 1. / 8}, {VxPlayMode::Double, 2},    {VxPlayMode::Quadruple, 4},
        {VxPlayMode::EightTimes, 8}};
    // Pause is not in the table, so the clock keeps its speed while it stands. Leaving the pause
    // takes a mode with a speed: Quarter sets 0.25 and lets the clock run again.
    for (const auto& [name, speed] : speeds) {
        if (name == mode)
            master->clock->setSpeed(speed);
    }
    master->clock->setRunning(mode != VxPlayMode::Pause);
}

qint64 VxPlayGetCurPlayedTime(const VxPlayMaster& master)
{
    // The clock counts milliseconds, so the result is a multiple of 1000 and may lie just below
    // the time of a jump.
    return master->clock->now().count() * 1000;
}

bool VxPlayHasEnded(const VxPlayMaster& master)
{
    return master->clock->hasEnded();
}

bool VxPlayHasEnded(const VxPlayHandle& player)
{
    return player->hasEnded();
}

bool VxPlayIsLeftOut(const VxPlayHandle& player)
{
    return player->isLeftOut();
}

VxPlayFile::VxPlayFile(const QString& path, VxPlayFileType type)
    : file(std::make_unique<MediaFile>(path, type))
{
}

// Defined here because the header only declares MediaFile, and deleting it needs the complete
// type.
VxPlayFile::~VxPlayFile() = default;

void VxPlayFile::write(QByteArrayView bytes)
{
    // Bytes that cannot be read as a frame have no payload and are passed over without an error.
    if (const Frame frame = Frame::read(bytes); frame.payload)
        file->write(frame);
}

bool VxPlayFile::finish()
{
    // Finishing comes first, so that errors in completing the file count in the result too.
    file->finish();
    return file->error().isEmpty();
}

QString VxPlayFile::error() const
{
    return file->error();
}
