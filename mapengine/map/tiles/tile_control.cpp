/*
 * Gets tiles in the background and hands them to a callback on the GUI thread. A request first
 * waits in toRead, where the provider's PreLoad may have a picture at hand; if that is missing or
 * incomplete, the request moves on to toLoad for a full Load. Both queues share one mutex and one
 * condition. One request may therefore be answered twice under the same number, first with a
 * preliminary picture and then with the final result.
 */
#include "mapengine/map/tiles/tile_control.h"

#include "support/base/background.h"

CTileControl::CTileControl(std::shared_ptr<const CTileProvider> provider, const HttpOptions& options,
                           double zoom, Answered answered)
    : provider(std::move(provider)),
      options(options),
      zoom(zoom),
      answered(std::make_shared<const Answered>(std::move(answered)))
{
    constexpr int readers = 2, downloads = 4;
    for (int i = 0; i < readers; ++i)
        workers.emplace_back([this](std::stop_token stop) { readTiles(stop); });
    for (int i = 0; i < downloads; ++i)
        workers.emplace_back([this](std::stop_token stop) { loadTiles(stop); });
}

CTileControl::~CTileControl()
{
    // Stops are requested for all threads before the first is joined, so that they wind down
    // together and not one after another.
    for (std::jthread& worker : workers)
        worker.request_stop();
}

quint64 CTileControl::PushRequest(const TileId& tile)
{
    // The number is raised outside the lock, so requests must come from one thread.
    push(toRead, {++lastNumber, tile});
    return lastNumber;
}

void CTileControl::ReleaseTile(quint64 request)
{
    // Reaches waiting requests only. One that a thread has taken is still answered, and may even
    // enter toLoad after this.
    const auto isMeant = [request](const Request& waiting) { return waiting.number == request; };
    std::lock_guard lock(mutex);
    std::erase_if(toRead, isMeant);
    std::erase_if(toLoad, isMeant);
}

void CTileControl::HoldServers(bool on)
{
    {
        std::lock_guard lock(mutex);
        if (std::exchange(held, on) == on)
            return;
    }
    filled.notify_all();
}

void CTileControl::push(std::deque<Request>& queue, const Request& request)
{
    {
        std::lock_guard lock(mutex);
        queue.push_back(request);
    }
    // Threads of both queues wait on the same condition; waking just one might reach a thread of
    // the other queue, and the request would lie there.
    filled.notify_all();
}

/// Waits for a request; none when the thread shall end.
std::optional<CTileControl::Request> CTileControl::take(std::deque<Request>& queue, std::stop_token stop)
{
    std::unique_lock lock(mutex);
    const auto isDue = [&] { return !queue.empty() && !(held && &queue == &toLoad); };
    // A stop can come while requests are waiting; the second test then leaves them undone.
    if (!filled.wait(lock, stop, isDue) || stop.stop_requested())
        return {};
    const Request request = queue.front();
    queue.pop_front();
    return request;
}

void CTileControl::readTiles(std::stop_token stop)
{
    while (const auto request = take(toRead, stop)) {
        const TilePicture picture = provider->PreLoad(request->tile);
        if (!picture.image.isNull())
            answer(request->tile, {request->number, picture, {}});
        if (!picture.complete)
            push(toLoad, *request);
    }
}

void CTileControl::loadTiles(std::stop_token stop)
{
    // One client per thread, which gets the stop token too.
    HttpClient http(options, stop);
    while (const auto request = take(toLoad, stop)) {
        QString error;
        const QImage image = provider->Load(request->tile, http, error);
        // Failures are answered as well, with a null image and the error, so that the requester
        // doesn't wait on.
        answer(request->tile, {request->number, {image, !image.isNull()}, error});
    }
}

void CTileControl::answer(const TileId& tile, TileAnswer answer)
{
    // Enlarged here, they cost the window nothing.
    QImage& image = answer.picture.image;
    // Tiles of 256 pixels become 384 at a zoom of 1.5.
    const QSize wanted = (QSizeF(provider->GetTilePixels(tile)) * zoom).toSize();
    if (!wanted.isEmpty() && !image.isNull() && image.size() != wanted)
        image = image.scaled(wanted, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // The callback belongs to the control; if that is gone when the GUI thread gets here, the
    // answer is dropped.
    callOnGuiThread([receiver = std::weak_ptr(answered), answer = std::move(answer)] {
        if (const auto wanted = receiver.lock())
            (*wanted)(answer);
    });
}
