/*
 * Chooses the scene a camera sees and makes key pictures and photographs of it, with a caption.
 * The choice follows from the ids and the barrier alone, so nothing about it has to be stored.
 * Cameras with the same scene share one SceneVideo, and captions are added to its pictures
 * afterwards.
 */
#include "demo/media/cameras.h"

#include <QDateTime>

#include "demo/wire/message.h"

namespace demo {

namespace {

QString captionOf(const Device& device, qint64 moment)
{
    return platformTime(QDateTime::fromSecsSinceEpoch(moment)) + QStringLiteral("   ") + device.name;
}

} // namespace

Scene Cameras::sceneOf(const Device& device, const Channel& camera, bool isBarrierUp)
{
    static constexpr Scene roads[] = {Scene::RoadByDay, Scene::RoadAtDusk, Scene::RoadByDay,
                                      Scene::RoadAtNight};
    // The id's last six digits spread the devices over the roads: 000005 gives 5 % 4 = 1, dusk.
    // Without a number there it counts as 0, day.
    const Scene road = roads[device.PUID.right(6).toInt() % std::size(roads)];
    const Scene cameras[] = {road,
                             Scene::Cabin,
                             Scene::RightSide,
                             Scene::Cargo,
                             Scene::LeftSide,
                             Scene::RoadByDay,
                             Scene::RightSide,
                             Scene::RoadAtDusk};
    // The id's last two digits, less one: 03 becomes 2, in a vehicle the right side. After eight
    // cameras the scenes begin anew, so 09 sees the road again.
    const int number = camera.GUID.right(2).toInt() - 1;
    if (device.isVehicle)
        return cameras[size_t(number) % std::size(cameras)];
    if (number > 0)
        return Scene::Gate;
    return isBarrierUp ? Scene::EntranceOpen : Scene::EntranceClosed;
}

SceneVideo& Cameras::video(const Device& device, const Channel& camera, bool isBarrierUp)
{
    const Scene scene = sceneOf(device, camera, isBarrierUp);
    // Built at the first request only. Elements of a map stay in place, so the reference holds
    // while other scenes are added.
    return videos.try_emplace(scene, scene, size).first->second;
}

QByteArray Cameras::keyPicture(const Device& device, const Channel& camera, qint64 second, qint64 moment)
{
    return keyPicture(video(device, camera), second, captionOf(device, moment), camera.name);
}

QByteArray Cameras::keyPicture(const SceneVideo& video, qint64 second, const QString& left,
                               const QString& right)
{
    return video.keyPicture(second, left, right, captions);
}

QByteArray Cameras::photograph(const Device& device, const Channel& camera, qint64 moment)
{
    // A look kept for exactly this camera and second goes before the usual scene.
    if (const auto shown = kept.find({camera.GUID, moment}); shown != kept.end())
        return painter.photograph(shown->second, QDateTime::fromSecsSinceEpoch(moment));
    return SceneVideo::photograph(sceneOf(device, camera), size, moment, captionOf(device, moment),
                                  camera.name);
}

} // namespace demo
