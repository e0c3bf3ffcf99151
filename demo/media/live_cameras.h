#pragma once

#include "demo/central/depot.h"
#include "demo/media/camera_video.h"
#include "demo/media/cameras.h"
#include "demo/settings/device_settings.h"

namespace demo {

/// What cameras show right now: where they look, what they were told to hide, to colour and to write.
class LiveCameras
{
public:
    LiveCameras(const Fleet& fleet, const Depot& depot, DeviceSettings& settings, const Domes& domes,
                Cameras& cameras)
        : fleet(fleet), depot(depot), settings(settings), domes(domes), cameras(cameras)
    {
    }

    /// Grows with every command after which some camera may show something else.
    int changes() const { return settings.changes() + domes.changes(); }
    QSize pictureSize() const { return cameras.pictureSize(); }

    /// Of a camera that looks as its scene does, as most do: they share it. It may still be in the making.
    SceneVideo& sharedVideo(int device, const Channel& camera);
    /// A key picture of that, with the camera's caption.
    QByteArray keyPicture(const SceneVideo& video, int device, const Channel& camera, qint64 second);
    /// Of one with a look of its own, brought up to date; null for all others. It ends with its last owner.
    std::shared_ptr<CameraVideo> ownVideo(int device, const Channel& camera);

    /// Has the camera's photograph of this second show what it shows now.
    void photograph(int device, const Channel& camera, qint64 moment);

private:
    Shown shown(int device, const Channel& camera);
    Look lookOf(int device, const Channel& camera);
    Caption captionOf(int device, const Channel& camera);

    const Fleet& fleet;
    const Depot& depot;
    DeviceSettings& settings;
    const Domes& domes;
    Cameras& cameras;
    std::map<QString, std::weak_ptr<CameraVideo>> own; ///< by the id of the camera's first stream
};

} // namespace demo
