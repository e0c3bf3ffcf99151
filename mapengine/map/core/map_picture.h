#pragma once

#include <functional>
#include <set>

#include <QImage>

#include "mapengine/map/core/geo_layer.h"
#include "mapengine/map/core/map_host.h"
#include "mapengine/map/core/map_view.h"

/// A picture of map contents that is drawn in small steps behind the one that is shown, and then takes its
/// place. The one that is shown moves and stretches with the map.
class MapPicture
{
public:
    using Time = IMapHost::Clock::time_point;
    /// What is drawn, in order. Who belongs to it, a layer say, is remembered from one drawing to the next.
    struct Part
    {
        const void* owner;
        std::unique_ptr<ILayerPass> pass; ///< null: nothing to draw
    };

    /// Ask says which parts there are and has them ask their stores, clear empties what is drawn on; take
    /// gives what has been drawn, which may be a part of the window that begins at the image's offset.
    MapPicture(std::function<std::vector<Part>()> ask, std::function<void()> clear,
               std::function<QImage()> take)
        : ask(std::move(ask)), clear(std::move(clear)), take(std::move(take))
    {
    }

    /// Has the contents drawn anew. What is being drawn is completed first if it still shows most of the
    /// window, so that a map that never rests is drawn too.
    void Redraw(const MapPlace& now, const QSize& size);
    /// Lets go of layers and stores, and begins anew what was being drawn.
    void Restart();

    enum class Progress
    {
        Done,
        LeftOut, ///< shown without the data of a store that does not answer
        Waiting, ///< for the data of a store
        More
    };
    /// Draws a little, for the place at which it began: that is the map's meanwhile. With wait set it waits
    /// for stores.
    Progress Step(MapPlace& mapPlace, Time now, bool wait);

    /// Whether what is shown has another scale than what is being drawn, or is itself only a part.
    bool IsOutgrown() const { return running && !(shown && complete && shown->place.SameScale(place)); }
    /// Shows what has been drawn so far.
    void Publish();

    void Paint(QPainter& painter, const MapPlace& now) const;

private:
    struct Shown
    {
        QImage image;
        MapPlace place;
    };
    struct Turn : Part
    {
        Time answered; ///< when its store last gave something
        bool begun = false;
        bool leftOut = false;
    };

    void stop();
    Progress begin(const MapPlace& mapPlace, Time now, bool wait);
    Progress rest() const;
    void end();

    std::function<std::vector<Part>()> ask;
    std::function<void()> clear;
    std::function<QImage()> take;
    std::optional<Shown> shown;
    bool complete = false;

    bool wanted = false;
    bool running = false;
    MapPlace place;          ///< of what is being drawn
    std::vector<Turn> turns; ///< kept after the drawing while one of them is left out
    size_t next = 0;
    std::set<const void*> silent; ///< those whose stores have not answered for a while: nobody waits for them
};
