#include "program/state/camera_control.h"

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>

#include "support/base/background.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
const QString stop = u"STOP"_s, startScan = u"AUTO_START"_s, stopScan = u"AUTO_STOP"_s;

const std::array<QString, CameraControl::Movements>& words()
{
    static const std::array<QString, CameraControl::Movements> all{
        u"TUPL"_s, u"TU"_s,  u"TUPR"_s, u"PL"_s, startScan, u"PR"_s, u"TDPL"_s, u"TD"_s,
        u"TDPR"_s, u"ZIN"_s, u"ZOUT"_s, u"IC"_s, u"IO"_s,   u"FN"_s, u"FR"_s};
    return all;
}

bool mustArrive(const PtzControlRequest& request)
{
    return request.cmd == stop || request.cmd == stopScan;
}
} // namespace

/// Sends what cameras are told, each camera's on a thread of its own while there is something. Those threads
/// may outlive the CameraControl.
class CameraControl::Sender : public std::enable_shared_from_this<Sender>
{
public:
    Sender(LibInstance& library, CameraControl* owner) : library(library), owner(owner) {}

    void add(PtzControlRequest request)
    {
        const DeviceId camera = request.channel.GUID;
        const std::lock_guard lock(mutex);
        const auto [queue, isNew] = queues.try_emplace(camera);
        queue->second.push_back(std::move(request));
        if (isNew)
            runAtOnce([self = shared_from_this(), camera] { self->work(camera); });
    }

    bool isIdle()
    {
        const std::lock_guard lock(mutex);
        return queues.empty();
    }

    /// What was not sent yet never is.
    void drop()
    {
        const std::lock_guard lock(mutex);
        ++drops;
        for (auto& [camera, queue] : queues) {
            tellUnsent(camera, queue);
            queue.clear();
        }
        dropped.notify_all();
    }

    /// GUI thread.
    void forgetOwner() { owner = nullptr; }

private:
    void work(const DeviceId& camera)
    {
        std::unique_lock lock(mutex);
        std::deque<PtzControlRequest>& queue = queues.at(camera);
        while (!queue.empty()) {
            const PtzControlRequest request = std::move(queue.front());
            queue.pop_front();
            const int before = drops;
            lock.unlock();
            const bool success = DomeControl(library, request) == KestriloResult::Ok;
            lock.lock();
            if (success)
                continue;
            tellUnsent(camera, {request});
            if (drops != before || !mustArrive(request))
                continue;
            // What else waits would come too late.
            tellUnsent(camera, queue);
            std::erase_if(queue, [&request](const PtzControlRequest& waiting) {
                return !mustArrive(waiting) || waiting.cmd == request.cmd;
            });
            queue.push_front(request);
            dropped.wait_for(lock, pause, [this, before] { return drops != before; });
        }
        queues.erase(camera);
        if (queues.empty())
            tell(&CameraControl::onAllSent);
    }

    void tellUnsent(const DeviceId& camera, const std::deque<PtzControlRequest>& requests)
    {
        // Nobody is to believe that the camera scans.
        if (std::ranges::find(requests, startScan, &PtzControlRequest::cmd) != requests.end())
            tell([camera](CameraControl& control) { control.endScan(camera); });
        const auto lost = std::ranges::find_if(requests, [](const PtzControlRequest& request) {
            return !mustArrive(request) && std::ranges::find(words(), request.cmd) == words().end();
        });
        if (lost != requests.end())
            tell([channel = lost->channel](CameraControl& control) { emit control.lost(channel); });
    }

    void tell(std::function<void(CameraControl&)> news)
    {
        callOnGuiThread([self = shared_from_this(), news = std::move(news)] {
            if (self->owner)
                news(*self->owner);
        });
    }

    static constexpr auto pause = 100ms;
    LibInstance& library;
    CameraControl* owner; ///< only the GUI thread looks

    std::mutex mutex;                                         ///< guards what follows
    std::map<DeviceId, std::deque<PtzControlRequest>> queues; ///< each has a thread that empties it
    int drops = 0;
    std::condition_variable dropped;
};

CameraControl::CameraControl(LibInstance& library) : sender(std::make_shared<Sender>(library, this))
{
    longestWait.setSingleShot(true);
    connect(&longestWait, &QTimer::timeout, this, [this] {
        sender->drop();
        if (const auto next = std::exchange(afterStops, nullptr))
            next();
    });
}

CameraControl::~CameraControl()
{
    sender->forgetOwner();
    sender->drop();
}

void CameraControl::press(const VideoRequest& camera, Movement movement, int speed)
{
    release(); // the end of the one before was missed
    if (!isMovable(camera))
        return;
    if (!camera.may(DeviceRight::Steer)) {
        isRefused = true;
        return;
    }
    PtzControlRequest request{camera, u"ControlPTZ"_s, speed, words().at(movement), u"0"_s};
    sender->add(request);
    request.cmd = stop;
    held = std::move(request);
    endScan(camera.GUID);
    emit steered(camera.GUID);
}

void CameraControl::release()
{
    if (const auto request = std::exchange(held, std::nullopt))
        sender->add(*request);
    if (std::exchange(isRefused, false))
        emit refused();
}

void CameraControl::toggleScan(const VideoRequest& camera, int speed)
{
    const bool starts = !isScanning(camera.GUID);
    if (!send({camera, u"ControlPTZ"_s, speed, starts ? startScan : stopScan, u"0"_s}))
        return;
    if (starts)
        scanning.insert(camera.GUID);
    else
        scanning.erase(camera.GUID);
    emit scanChanged();
}

void CameraControl::endScan(const DeviceId& camera)
{
    if (scanning.erase(camera))
        emit scanChanged();
}

bool CameraControl::send(PtzControlRequest request)
{
    if (!isMovable(request.channel))
        return false;
    if (!request.channel.may(DeviceRight::Steer)) {
        emit refused();
        return false;
    }
    static const QStringList moving{u"GOTO_PRESET"_s, u"CRUISE_START"_s, u"CRUISE_STOP"_s};
    const DeviceId camera = request.channel.GUID;
    if (moving.contains(request.cmd))
        endScan(camera);
    sender->add(std::move(request));
    emit steered(camera);
    return true;
}

void CameraControl::leave(std::function<void()> next)
{
    release();
    if (sender->isIdle())
        return next();
    afterStops = std::move(next);
    longestWait.start(1s);
}

void CameraControl::onAllSent()
{
    if (!sender->isIdle())
        return;
    emit allSent();
    if (!afterStops)
        return;
    // Each command has a connection of its own: the platform may not have read it yet, and ignores it once
    // the user is signed out.
    constexpr std::chrono::milliseconds moment = 300ms;
    longestWait.start(std::min(moment, longestWait.remainingTimeAsDuration()));
}
