#pragma once

#include <map>

#include <QCache>
#include <QTimer>

#include "mapengine/map/tiles/tile_control.h"

/// The tiles that a window shows, and some that it showed lately. Those that are missing are asked for until
/// they come, after a failure with a growing pause.
class VisibleTiles
{
public:
    /// Changed is called when a tile should be drawn again: it has come, or it is time to ask for it once
    /// more.
    using Changed = std::function<void(const TileId&)>;

    /// Zoom is how much larger their pictures shall be; 0: as they come.
    VisibleTiles(std::shared_ptr<const CTileProvider> provider, const HttpOptions& options, Changed changed,
                 double zoom = 0);
    double GetZoom() const { return zoom; }

    /// No tile comes any more. Changes with many failures in a row, and with the next tile.
    bool failing = false;
    std::function<void(bool failing)> failingChanged;

    /// While on, servers are not asked for tiles.
    void HoldServers(bool on) { control.HoldServers(on); }
    /// Tells what the window shows. To be called at every drawing.
    void Show(int level, const TileRange& range);
    /// A tile's own picture, of any level; null when it is not here.
    const QImage* Find(const TileId& tile);
    /// What the disk has for a tile that is still to come; null when there is nothing.
    const QImage* FindSubstitute(const TileId& tile) const;

private:
    struct Cell
    {
        TilePicture picture;
        quint64 request = 0; ///< 0: none is under way
        int failures = 0;
        std::chrono::milliseconds retryTime{0}; ///< not asked for before
    };

    void receive(const TileAnswer& answer);
    void countFailure(bool failed);
    void retry();

    std::shared_ptr<const CTileProvider> provider;
    double zoom;
    Changed changed;
    std::map<TileId, Cell> cells;
    QCache<TileId, QImage> left; ///< whole tiles that the window showed before
    QString lastError;
    int failuresInRow = 0;
    QTimer retryTimer;
    CTileControl control;
};
