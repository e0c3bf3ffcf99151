#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "mapengine/map/tiles/tile_provider.h"
#include "support/http/http.h"

/// What came of a request. The last answer to each has a complete picture or an error; before it there may be
/// a picture that will do meanwhile.
struct TileAnswer
{
    quint64 request;
    TilePicture picture;
    QString error;
};

/// Gets the tiles of one source: from the disk by some threads, from its servers by others, so that a slow
/// server never holds up what is on the disk. Use it on the GUI thread, where the answers arrive too, none of
/// them after its end. It ends at once, whatever a server does.
class CTileControl
{
public:
    using Answered = std::function<void(const TileAnswer&)>;

    /// Zoom: of the pictures that it answers with; 0: as they come.
    CTileControl(std::shared_ptr<const CTileProvider> provider, const HttpOptions& options, double zoom,
                 Answered answered);
    ~CTileControl();

    /// Asks for a tile and returns the number of the request.
    quint64 PushRequest(const TileId& tile);
    /// The tile is no longer wanted; an answer may still come.
    void ReleaseTile(quint64 request);
    /// While on, servers are not asked for tiles; those on the disk come all the same.
    void HoldServers(bool on);

private:
    struct Request
    {
        quint64 number;
        TileId tile;
    };

    void readTiles(std::stop_token stop);
    void loadTiles(std::stop_token stop);
    std::optional<Request> take(std::deque<Request>& queue, std::stop_token stop);
    void push(std::deque<Request>& queue, const Request& request);
    void answer(const TileId& tile, TileAnswer answer);

    std::shared_ptr<const CTileProvider> provider;
    HttpOptions options;
    double zoom;
    std::shared_ptr<const Answered> answered; ///< the GUI thread alone looks whether it is still there
    quint64 lastNumber = 0;

    std::mutex mutex; ///< of the queues
    std::condition_variable_any filled;
    std::deque<Request> toRead;
    std::deque<Request> toLoad;
    bool held = false; ///< nothing is taken from toLoad
    std::vector<std::jthread> workers;
};
