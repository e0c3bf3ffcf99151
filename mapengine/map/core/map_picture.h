#pragma once

#include <functional>

#include <QImage>

#include "mapengine/map/core/geo_layer.h"
#include "mapengine/map/core/map_view.h"

/// A picture of map contents that is drawn in small steps behind the one that is shown, and then takes its
/// place. The one that is shown moves and stretches with the map.
class MapPicture
{
public:
    /// One part of the contents: drawn at once, or by the pass returned.
    using Part = std::function<std::unique_ptr<ILayerPass>()>;

    /// Begin clears what is drawn on and says which parts there are; take gives what has been drawn,
    /// which may be a part of the window that begins at the image's offset.
    MapPicture(std::function<std::vector<Part>()> begin, std::function<QImage()> take)
        : begin(std::move(begin)), take(std::move(take))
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
        Waiting, ///< for the data of a store
        More
    };
    /// Draws a little, for the place at which it began: that is the map's meanwhile. With wait set it waits
    /// for stores.
    Progress Step(MapPlace& mapPlace, bool wait);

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

    std::function<std::vector<Part>()> begin;
    std::function<QImage()> take;
    std::optional<Shown> shown;
    bool complete = false;

    bool wanted = false;
    bool running = false;
    MapPlace place; ///< of what is being drawn
    std::vector<Part> parts;
    size_t nextPart = 0;
    std::unique_ptr<ILayerPass> pass;
};
