#include "mapengine/map/core/map_picture.h"

#include <QPainter>

void MapPicture::Redraw(const MapPlace& now, const QSize& size)
{
    const bool stillUseful = running && now.SameScale(place) &&
                             std::abs(now.originX - place.originX) < size.width() / 2.0 &&
                             std::abs(now.originY - place.originY) < size.height() / 2.0;
    if (!stillUseful)
        Restart();
    wanted = true;
}

void MapPicture::Restart()
{
    wanted |= running;
    running = false;
    pass.reset();
    parts.clear();
}

MapPicture::Progress MapPicture::Step(MapPlace& mapPlace, bool wait)
{
    if (!running) {
        if (!wanted)
            return Progress::Done;
        wanted = false;
        running = true;
        place = mapPlace;
        nextPart = 0;
        parts = begin();
        return Progress::More;
    }
    if (pass && !wait && !pass->IsReady())
        return Progress::Waiting;

    const MapPlace now = std::exchange(mapPlace, place);
    if (pass) {
        // What is drawn may ask for a restart.
        auto current = std::move(pass);
        if (current->Step() && running)
            pass = std::move(current);
    } else if (nextPart < parts.size()) {
        const Part part = std::move(parts[nextPart++]);
        auto begun = part();
        if (running)
            pass = std::move(begun);
    } else {
        Publish();
        complete = true;
        running = false;
    }
    mapPlace = now;
    return running || wanted ? Progress::More : Progress::Done;
}

void MapPicture::Publish()
{
    shown = {take(), place};
    complete = false;
}

void MapPicture::Paint(QPainter& painter, const MapPlace& now) const
{
    if (!shown || shown->image.isNull())
        return;
    const QRectF target =
        now.FromPlace(shown->place, QRectF(shown->image.offset(), QSizeF(shown->image.size())));
    if (now.SameScale(shown->place))
        painter.drawImage(target.topLeft().toPoint(), shown->image);
    else if (target.intersects(painter.clipBoundingRect())) {
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(target, shown->image);
    }
}
