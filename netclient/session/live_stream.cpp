#include "netclient/session/live_stream.h"

#include "support/records/media_frame.h"

using namespace std::chrono_literals;
using std::chrono::milliseconds;

LiveStream::Reception::Reception(std::unique_ptr<MediaChannel> accepted,
                                 std::function<void(const QByteArray&)> take)
    : channel(std::move(accepted)), thread([this, take = std::move(take)] {
          nameThread();
          channel->run(take, end);
      })
{
}

LiveStream::Reception::~Reception()
{
    end.set();
    thread.join();
}

LiveStream::LiveStream(LibInstance& instance, VideoRequest request, VideoDataCallback callback)
    : instance(instance), request(std::move(request)), callback(std::move(callback))
{
}

KestriloResult LiveStream::start(const MediaRoute& route)
{
    {
        std::lock_guard lock(mutex);
        if (closed)
            return KestriloResult::NoAnswer;
    }
    endReception();
    Library& library = libraryOf(instance);
    const auto session = library.session();
    if (!session)
        return KestriloResult::Failed;
    MediaOrder order = makeOrder(QStringLiteral("StartMediaReq"), request, route, session->info().SessionID);
    order.transport = request.Transport;
    if (isNoServer(order.server.address))
        return KestriloResult::NoMediaServer;
    const Call call({&library.calls, &calls});
    auto channel = MediaChannel::open(order, Clock::steady() + library.timeOut.load(), call.end());
    if (!channel)
        return channel.result;
    std::lock_guard lock(mutex);
    if (closed || reception)
        return KestriloResult::NoAnswer; // stopped, or started by somebody else, meanwhile
    lastData = measured = Clock::steady();
    figures = {};
    pictures = 0;
    bytes = 0;
    reception = std::make_unique<Reception>(std::move(channel.value),
                                            [this](const QByteArray& frame) { take(frame); });
    return KestriloResult::Ok;
}

KestriloResult LiveStream::restart()
{
    {
        std::lock_guard lock(mutex);
        if (closed)
            return KestriloResult::NoAnswer;
    }
    const Answer<MediaRoute> route = queryRoute(instance, request, &calls);
    if (!route && route->isEmpty())
        return route.result;
    // One of its servers may be unknown without being needed.
    const KestriloResult result = start(*route);
    return route || result == KestriloResult::Ok ? result : route.result;
}

void LiveStream::cancel()
{
    {
        std::lock_guard lock(mutex);
        closed = true;
    }
    calls.close();
}

void LiveStream::stop()
{
    cancel();
    endReception();
}

void LiveStream::endReception()
{
    std::unique_ptr<Reception> ended; // its thread may be waiting for the lock
    std::lock_guard lock(mutex);
    ended = std::move(reception);
}

void LiveStream::take(const QByteArray& frame)
{
    const milliseconds now = Clock::steady();
    const auto type = VxFrameType(frame[4]);
    {
        std::lock_guard lock(mutex);
        lastData = now;
        figures.bytes += frame.size();
        bytes += frame.size();
        pictures += type == VxFrameType::KeyPicture || type == VxFrameType::Picture;
        if (const qint64 time = (now - measured).count(); time >= 1000) {
            figures.frameRate = int((pictures * 1000 + time / 2) / time);
            figures.bitRate = int(bytes * 8000 / time);
            measured = now;
            pictures = 0;
            bytes = 0;
        }
    }
    callback(frame);
}

bool LiveStream::isFlowing() const
{
    constexpr milliseconds longestGap = 3s;
    return reception && Clock::steady() - lastData < longestGap;
}

bool LiveStream::hasData() const
{
    std::lock_guard lock(mutex);
    return isFlowing();
}

MediaInfo LiveStream::info() const
{
    std::lock_guard lock(mutex);
    MediaInfo info = figures;
    if (!isFlowing())
        info.frameRate = info.bitRate = 0;
    if (reception)
        info.lostPackets = reception->channel->lostPackets();
    return info;
}
