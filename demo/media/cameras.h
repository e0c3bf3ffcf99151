#pragma once

#include <map>

#include "demo/fleet/fleet.h"
#include "demo/media/look.h"

namespace demo {

/// What the cameras of the fleet see, for live and recorded streams alike.
class Cameras
{
public:
    /// The height of the pictures is a multiple of 240 or 360; their width follows.
    explicit Cameras(int height)
        : size(height * 16 / 9, height), captions(SceneVideo::captionSize(size)), painter(size)
    {
    }

    QSize pictureSize() const { return size; }
    /// Of a camera of the device; it may still be in the making. The camera at the depot's entrance sees the
    /// barrier.
    SceneVideo& video(const Device& device, const Channel& camera, bool isBarrierUp = false);
    /// A key picture; the moment and the device's name are written in it.
    QByteArray keyPicture(const Device& device, const Channel& camera, qint64 second, qint64 moment);
    /// One with any caption, left and right.
    QByteArray keyPicture(const SceneVideo& video, qint64 second, const QString& left, const QString& right);
    /// As a file.
    QByteArray photograph(const Device& device, const Channel& camera, qint64 moment);
    /// What a photograph of this second shows, if not what the camera usually sees.
    void keep(const Channel& camera, qint64 moment, const Shown& shown)
    {
        kept[{camera.GUID, moment}] = shown;
    }

    static Scene sceneOf(const Device& device, const Channel& camera, bool isBarrierUp = false);

private:
    QSize size;
    PictureEncoder captions;
    LookPainter painter;
    std::map<Scene, SceneVideo> videos;
    std::map<std::pair<QString, qint64>, Shown> kept;
};

} // namespace demo
