#include "program/state/alarm_recorder.h"

#include <algorithm>

#include <QPointer>

#include "program/controls/texts.h"
#include "support/base/time.h"

using namespace std::chrono_literals;

AlarmRecorder::AlarmRecorder(const CManageList& devices, const SysConfig& settings, CVideoManage& streams,
                             OperationLog& operationLog)
    : devices(devices), settings(settings), streams(streams), operationLog(operationLog)
{
    clock.setInterval(1s);
    clock.callOnTimeout(this, &AlarmRecorder::endThoseDone);
}

int AlarmRecorder::recording() const
{
    return int(std::ranges::count_if(cameras, [](const Camera& camera) { return camera.video != nullptr; }));
}

void AlarmRecorder::RequestAlarmRecord(const DeviceId& device, int channels)
{
    constexpr int most = 4;
    int number = 0;
    for (const DEVICE_NODE& node : devices.GetDeviceNodes(device)) {
        if (node.device.GUType != ChannelType::Video)
            continue;
        if (channels & 1 << number && node.device.may(DeviceRight::Record))
            want(node.device);
        if (++number == most)
            break;
    }
}

void AlarmRecorder::want(const VideoRequest& channel)
{
    const auto known =
        std::ranges::find(cameras, channel.GUID, [](const Camera& camera) { return camera.channel.GUID; });
    if (known != cameras.end()) {
        known->endsAt = Clock::steady() + 1min;
        if (known->hasBegun)
            onBegan(channel.GUID); // begins a new file if the one before failed
        return;
    }
    cameras.push_back({.channel = channel});
    startWaiting();
    if (!cameras.back().video)
        log(channel, 1566);
}

void AlarmRecorder::startWaiting()
{
    int free = MostAtOnce - recording();
    for (Camera& camera : cameras) {
        if (free > 0 && !camera.video) {
            start(camera);
            --free;
        }
    }
    if (!cameras.empty() && !clock.isActive())
        clock.start();
}

void AlarmRecorder::start(Camera& camera)
{
    camera.endsAt = Clock::steady() + 1min;
    camera.video = std::make_unique<LiveVideo>(streams, camera.channel);
    connect(camera.video.get(), &LiveVideo::began, this,
            [this, channel = camera.channel.GUID] { onBegan(channel); });
}

void AlarmRecorder::onBegan(const DeviceId& channel)
{
    const auto camera =
        std::ranges::find(cameras, channel, [](const Camera& candidate) { return candidate.channel.GUID; });
    if (camera == cameras.end())
        return;
    camera->hasBegun = true;
    const auto failed = [guard = QPointer(this), channel = camera->channel] {
        if (guard)
            guard->log(channel, 1408);
    };
    camera->video->startRecord(settings.Record, VxPlayFileType::Avi, failed);
}

void AlarmRecorder::endThoseDone()
{
    std::erase_if(cameras, [this](const Camera& camera) {
        const bool isDone = camera.video && Clock::steady() >= camera.endsAt;
        if (isDone && !camera.hasBegun)
            log(camera.channel, 1567);
        return isDone;
    });
    startWaiting();
    if (cameras.empty())
        clock.stop();
}

void AlarmRecorder::log(const VideoRequest& channel, quint32 text)
{
    operationLog.AddOperationLog(LogType::Alarm, channel.PUName + u' ' + channel.GUName, LoadText(text));
}
