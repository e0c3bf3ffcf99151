/*
 * Puts together what a camera shows at this moment from the fleet, the barrier, the stored
 * settings and the domes' motions. shown() gathers scene, look and caption. A plain look is served
 * by the scene's shared video, with the caption added to key pictures; other looks get a
 * CameraVideo with its own thread. The caller asks ownVideo() first and turns to the shared one
 * when it is null.
 */
#include "demo/media/live_cameras.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

/// Where the name of a camera stands in its picture.
enum Place
{
    // The order matters: the setting "Position" is compared with these as a number, from 0 for
    // TopLeft to 4 for Middle.
    TopLeft,
    TopRight,
    BottomLeft,
    BottomRight,
    Middle
};

} // namespace

SceneVideo& LiveCameras::sharedVideo(int device, const Channel& camera)
{
    return cameras.video(fleet.devices()[size_t(device)], camera, depot.isBarrierUp());
}

QByteArray LiveCameras::keyPicture(const SceneVideo& video, int device, const Channel& camera, qint64 second)
{
    const Caption caption = captionOf(device, camera);
    return cameras.keyPicture(video, second, caption.text(QDateTime::currentDateTimeUtc()), caption.right);
}

std::shared_ptr<CameraVideo> LiveCameras::ownVideo(int device, const Channel& camera)
{
    const Shown now = shown(device, camera);
    if (now.look.isPlain())
        return nullptr;
    // The map holds only weak pointers, so a video and its thread end when the last reader lets
    // go. The entry stays behind and is filled again at the next request.
    std::weak_ptr<CameraVideo>& entry = own[fleet.devices()[size_t(device)].camera(camera.number())];
    std::shared_ptr<CameraVideo> video = entry.lock();
    if (!video)
        entry = video = std::make_shared<CameraVideo>(cameras.pictureSize());
    // Also done for a video that already runs: this is how changed settings and motions reach its
    // next picture.
    video->show(now);
    return video;
}

void LiveCameras::photograph(int device, const Channel& camera, qint64 moment)
{
    Shown now = shown(device, camera);
    // Replaces the motion by a still one at the present view. Otherwise the camera would seem to
    // have moved on by the time the photograph is painted.
    now.look.motion = {now.look.motion.at(Motion::Clock::now())};
    cameras.keep(camera, moment, now);
}

Shown LiveCameras::shown(int device, const Channel& camera)
{
    return {Cameras::sceneOf(fleet.devices()[size_t(device)], camera, depot.isBarrierUp()),
            lookOf(device, camera), captionOf(device, camera)};
}

Look LiveCameras::lookOf(int device, const Channel& camera)
{
    Look look;
    const int number = camera.number();
    if (camera.HasDome)
        look.motion = domes.motionOf(fleet.devices()[size_t(device)].camera(number));
    // Without a row for this camera the look keeps its default colours.
    if (const SettingValues* colours = settings.of(device, "ColorSet").row(number))
        look.colours = {(*colours)["Brightness"].toInt(), (*colours)["Chroma"].toInt(),
                        (*colours)["contrast"].toInt(), (*colours)["saturation"].toInt()};
    const SettingValues* covers = settings.of(device, "VideoCoverSet").row(number);
    if (covers && (*covers)["VideoCoverSwitch"] == u"1") {
        const QStringList numbers = (*covers)["VideoCoverArea"].split(u' ');
        // Five numbers for each area: whether it is on, then left, top, width and height on a
        // field of 704 by 576. "1 352 288 176 144" covers from the middle on, a quarter of the
        // width and height. An incomplete group at the end is left out.
        for (qsizetype i = 0; i + 4 < numbers.size(); i += 5) {
            if (numbers[i] == u"1")
                look.covers.emplace_back(numbers[i + 1].toInt() / 704.0, numbers[i + 2].toInt() / 576.0,
                                         numbers[i + 3].toInt() / 704.0, numbers[i + 4].toInt() / 576.0);
        }
    }
    const SettingValues* osd = settings.of(device, "OsdSet").row(number);
    const int place = osd ? (*osd)["Position"].toInt() : BottomRight;
    // Only names away from the bottom belong to the look, and they make it differ from a plain
    // one. Those at the bottom are written in the caption by captionOf(), so such a camera can
    // still share its scene's video.
    if (osd && (*osd)["Preview"] == u"1" && place != BottomRight && place != BottomLeft) {
        look.name = (*osd)["ChnName"];
        look.namePlace = place == TopLeft    ? Qt::AlignLeft | Qt::AlignTop
                         : place == TopRight ? Qt::AlignRight | Qt::AlignTop
                                             : Qt::AlignCenter;
    }
    return look;
}

Caption LiveCameras::captionOf(int index, const Channel& camera)
{
    const Device& device = fleet.devices()[size_t(index)];
    const SettingValues& terminal = settings.of(index, "CarFunSet").ofDevice;
    const StoredSettings& osd = settings.of(index, "OsdSet");
    const SettingValues* ofCamera = osd.row(camera.number());
    Caption caption;
    caption.hasTime = osd.ofDevice["PreviewTimeSet"] == u"1";
    if (!device.isVehicle)
        caption.left = device.name;
    else if (terminal["PreviewCarNumber"] == u"1")
        caption.left = terminal["CarNumber"];

    // The driver reads his messages on a display that the cabin's camera sees.
    constexpr int cabin = 2;
    const QString message = fleet.state(index).message.simplified();
    // A device with a single row of camera settings shows the message there, whatever that
    // camera's number.
    const bool isInCabin = camera.number() == cabin || osd.rows.size() == 1;
    // The message takes the place of the device's name or number; an empty one leaves it.
    if (isInCabin && !message.isEmpty())
        caption.left = message;

    if (ofCamera && (*ofCamera)["Preview"] == u"1") {
        const int place = (*ofCamera)["Position"].toInt();
        if (place == BottomRight)
            caption.right = (*ofCamera)["ChnName"];
        else if (place == BottomLeft)
            caption.left = (*ofCamera)["ChnName"] + u"   "_s + caption.left;
    }
    return caption;
}

} // namespace demo
