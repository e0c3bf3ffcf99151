#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include <QByteArray>
#include <QColor>
#include <QMargins>
#include <QRect>
#include <QString>

#include "support/player/export.h"

class QPainter;
class VxPlayer;
class VxPlayWnd;

/// A player takes the frames of one camera and shows them in its windows, plays their sound and records them,
/// each on demand. Copies of a handle name the same player; it ends with the last copy or when destroyed.
///
///     player = VxPlayCreatePlayInstance();
///     VxPlaySetPlayWnd(player, &window);
///     VxPlayStartPlay(player);
///     ...
///     VxPlayInputNetFrame(player, frame); // for every frame, on the stream's thread
///     ...
///     VxPlayDestroyPlayInstance(player); // after the stream was left
///
/// What concerns windows belongs to the GUI thread; everything else may be called on any thread.
using VxPlayHandle = std::shared_ptr<VxPlayer>;

/// Once at program start: lets players use the loudspeaker and the microphone. Without it there is no sound.
VXPLAY_EXPORT void VxPlayInitPlayLib();

/// Null when this machine's FFmpeg cannot decode H.264.
VXPLAY_EXPORT VxPlayHandle VxPlayCreatePlayInstance();
/// Ends play, sound, talk and recording. Afterwards nothing of the player runs any more, and further calls
/// with it do nothing.
VXPLAY_EXPORT void VxPlayDestroyPlayInstance(const VxPlayHandle& player);

/// One media frame with its VxFrameHeader. Never waits. Anything that is no frame is ignored. False: the
/// player has enough of the recording for now, so the frame must be offered again. It never refuses live
/// frames.
VXPLAY_EXPORT bool VxPlayInputNetFrame(const VxPlayHandle& player, QByteArrayView frame);

// --- Pictures ---

/// Shows the pictures in a window. The first one shows the view area, every further one the whole picture.
VXPLAY_EXPORT void VxPlaySetPlayWnd(const VxPlayHandle& player, VxPlayWnd* window);
VXPLAY_EXPORT void VxPlayDelPlayWnd(const VxPlayHandle& player, VxPlayWnd* window);

VXPLAY_EXPORT void VxPlayStartPlay(const VxPlayHandle& player);
/// Empties the windows. The player can be started again.
VXPLAY_EXPORT void VxPlayStopPlay(const VxPlayHandle& player);

enum class VxPlayMode
{
    Normal = 1, ///< after a pause, a live player continues with what the camera sees now
    Pause = 3,  ///< the picture stands still; recordings of a live stream go on
    // Only for recordings:
    Half = 4,
    Quarter = 5,
    Eighth = 6,
    Double = 16,
    Quadruple = 17,
    EightTimes = 18
};
VXPLAY_EXPORT void VxPlaySetPlayMode(const VxPlayHandle& player, VxPlayMode mode);

/// Shows pictures this much later, so that those arriving unevenly still move evenly. Zero, as at first: at
/// once.
VXPLAY_EXPORT void VxPlaySetCushionRange(const VxPlayHandle& player, std::chrono::milliseconds cushion);

/// Whether pictures keep their proportions (as at first) or fill the window.
VXPLAY_EXPORT void VxPlayRenderActualProportion(const VxPlayHandle& player, bool keep);
/// Cuts these margins, in pixels of the camera's picture, off what the first window shows.
VXPLAY_EXPORT void VxPlayAdjustViewArea(const VxPlayHandle& player, QMargins margins);

/// Size of the camera's picture; empty before the first one.
VXPLAY_EXPORT QSize VxPlayGetPlayPicSize(const VxPlayHandle& player);
/// When the shown picture was taken: microseconds since 1970, 0 while none is. Of a recording also while its
/// windows are hidden.
VXPLAY_EXPORT qint64 VxPlayGetCurPlayedTime(const VxPlayHandle& player);

/// Writes the current picture in the camera's full size as a bitmap file. May take a moment when the player's
/// windows are hidden. False when there is no picture or the file cannot be written.
VXPLAY_EXPORT bool VxPlayCapturePicture(const VxPlayHandle& player, const QString& path);

// --- Recordings that play together ---

/// The master of a group of players: its clock runs in recorded time, in the master's pace. It begins, and
/// goes on after a jump, once every player shows its picture; it stands while one waits for data. Who holds
/// it up for five seconds is left out until its pictures come again. Spans in which nobody has a picture are
/// skipped.
///
///     master = VxPlayCreateMaster();
///     VxPlayAddSyncPlayInstance(master, player); // each, before VxPlayStartPlay
///     VxPlayJump(master, time);                  // then the streams are opened at that time
class VxPlayGroup;
using VxPlayMaster = std::shared_ptr<VxPlayGroup>;
VXPLAY_EXPORT VxPlayMaster VxPlayCreateMaster();
/// From now on the player takes a recording, with an 'R' frame wherever it goes on elsewhere, and 'E' at its
/// end.
VXPLAY_EXPORT void VxPlayAddSyncPlayInstance(const VxPlayMaster& master, const VxPlayHandle& player);

/// Stands at this time (microseconds since 1970). Players drop what they have, and all that comes before the
/// 'R' frame of exactly this time. Call it before asking the streams to jump.
VXPLAY_EXPORT void VxPlayJump(const VxPlayMaster& master, qint64 time);
/// The same for one player, which then joins the others where they are.
VXPLAY_EXPORT void VxPlayJump(const VxPlayHandle& player, qint64 time);
/// VxPlayJump of a master to a moment that is wanted even without a picture of it: the clock goes on from
/// there, and does not skip what is missing until the next one.
VXPLAY_EXPORT void VxPlayJumpIntoGap(const VxPlayMaster& master, qint64 time);
VXPLAY_EXPORT void VxPlaySetPlayMode(const VxPlayMaster& master, VxPlayMode mode);
/// Where the clock is: microseconds since 1970.
VXPLAY_EXPORT qint64 VxPlayGetCurPlayedTime(const VxPlayMaster& master);
/// Every player, or this one, has shown its last picture.
VXPLAY_EXPORT bool VxPlayHasEnded(const VxPlayMaster& master);
VXPLAY_EXPORT bool VxPlayHasEnded(const VxPlayHandle& player);
/// The others go on without this one.
VXPLAY_EXPORT bool VxPlayIsLeftOut(const VxPlayHandle& player);

// --- Drawing over the picture ---

struct VxPlayOsd
{
    QString text;
    QRect rect; ///< in the window's pixels
    int height = 16;
    QColor colour = Qt::white;
};
/// Draws a line of text over the picture of the first window, until it is removed.
VXPLAY_EXPORT void VxPlaySetOsdString(const VxPlayHandle& player, int line, const VxPlayOsd& osd);
VXPLAY_EXPORT void VxPlayRemoveOsdstring(const VxPlayHandle& player, int line);

/// Draws over the picture of a window, each time it is painted. The rectangle is where the picture lies.
using VxPlayDrawFun = std::function<void(QPainter& painter, const QRect& picture)>;
VXPLAY_EXPORT void VxPlayRegisterDrawFun(const VxPlayHandle& player, VxPlayWnd* window, VxPlayDrawFun draw);

// --- Sound ---

/// A machine without a loudspeaker stays silent.
VXPLAY_EXPORT void VxPlayOpenSound(const VxPlayHandle& player);
VXPLAY_EXPORT void VxPlayCloseSound(const VxPlayHandle& player);
/// Volume of all players: 0 to 100, as at first.
VXPLAY_EXPORT void VxPlaySetPlayVolume(int volume);

/// Plays the sound that the player is given and takes that of the microphone, as media frames of 40 ms, on a
/// thread of its own. False when there is no microphone: then it only plays.
VXPLAY_EXPORT bool VxPlayStartDualTalk(const VxPlayHandle& player,
                                       std::function<void(const QByteArray& frame)> captured);
/// Ends both. Afterwards captured is not called any more.
VXPLAY_EXPORT void VxPlayStopDualTalk(const VxPlayHandle& player);

// --- Recording ---

/// The program's FileType setting.
enum class VxPlayFileType
{
    H264 = 1, ///< the bare stream, without sound
    Avi = 2   ///< with sound
};

/// Records every frame from the last key picture on, whether or not the player plays; of a recording, what is
/// shown. Until it is complete
/// the file has ".part" after its name. False when the file cannot be made or either name is taken. A failure
/// later on, such as a full disk, is told once on the GUI thread; what was recorded until then is kept.
VXPLAY_EXPORT bool VxPlayStartlocalrecord(const VxPlayHandle& player, const QString& path,
                                          VxPlayFileType type,
                                          std::function<void(const QString& error)> failed = {});
/// Continues in a new file, which begins at the last key picture too, and waits until the old one is
/// complete. False when the new one cannot be made: then the recording goes on in the old one.
VXPLAY_EXPORT bool VxPlaySwitchRecordFile(const VxPlayHandle& player, const QString& path);
/// Waits until the file is complete. False when there is none, or something is missing in it.
VXPLAY_EXPORT bool VxPlayStoplocalrecord(const VxPlayHandle& player);

/// A recording written on the calling thread, which waits for the disk: for a stream that can wait, too.
/// Until it is complete the file has ".part" after its name.
class VXPLAY_EXPORT VxPlayFile
{
public:
    VxPlayFile(const QString& path, VxPlayFileType type);
    /// Completes the file.
    ~VxPlayFile();

    /// Frames before the first key picture are left out.
    void write(QByteArrayView frame);
    /// False when something is missing in it. What could be written is kept.
    bool finish();
    /// What went wrong first; empty as long as all is well.
    QString error() const;

private:
    const std::unique_ptr<class MediaFile> file;
};
