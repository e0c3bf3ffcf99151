/*
 * Draws parts one after another, a little at each Step, and then shows the result in place of the
 * picture before. Redraw and Restart note in wanted that there is work, and the next Step that
 * finds nothing running begins it. If a part was left out because its store was silent, the turns
 * are kept, and all of them are drawn once more when such a store is ready.
 */
#include "mapengine/map/core/map_picture.h"

#include <QPainter>

using namespace std::chrono_literals;

/// How long the layers above wait for a store. When its data has come at last, all is drawn again.
static constexpr auto patience = 1s;

void MapPicture::Redraw(const MapPlace& now, const QSize& size)
{
    // In a window 800 wide, a drawing less than 400 pixels off is finished first; wanted then has
    // the next one begin.
    const bool stillUseful = running && now.SameScale(place) &&
                             std::abs(now.originX - place.originX) < size.width() / 2.0 &&
                             std::abs(now.originY - place.originY) < size.height() / 2.0;
    if (!stillUseful)
        stop();
    wanted = true;
}

void MapPicture::Restart()
{
    // Has to come before stop, which clears both.
    wanted |= running || !turns.empty();
    stop();
    silent.clear(); // may be gone
}

void MapPicture::stop()
{
    running = false;
    turns.clear();
}

MapPicture::Progress MapPicture::rest() const
{
    return wanted ? Progress::More : turns.empty() ? Progress::Done : Progress::LeftOut;
}

MapPicture::Progress MapPicture::begin(const MapPlace& mapPlace, Time now, bool wait)
{
    if (wanted) {
        wanted = false;
        place = mapPlace;
        turns.clear();
        clear();
        for (Part& part : ask())
            turns.push_back({std::move(part), now});
    } else {
        // The same once more, as soon as there is more to draw.
        const bool answered = std::any_of(turns.begin(), turns.end(), [](const Turn& turn) {
            // Only turns with a pass are ever left out, so it isn't null here.
            return turn.leftOut && turn.pass->IsReady();
        });
        if (!answered && !wait)
            return rest();
        clear();
        for (Turn& turn : turns) {
            // The passes begin again with full patience, but place stays that of the first
            // drawing.
            turn.answered = now;
            turn.begun = turn.leftOut = false;
        }
    }
    running = true;
    next = 0;
    return Progress::More;
}

MapPicture::Progress MapPicture::Step(MapPlace& mapPlace, Time now, bool wait)
{
    if (!running)
        return wanted || !turns.empty() ? begin(mapPlace, now, wait) : Progress::Done;
    if (next == turns.size()) {
        end();
        return rest();
    }
    Turn& turn = turns[next];
    if (!turn.pass) {
        ++next;
        return Progress::More;
    }
    if (!wait && !turn.pass->IsReady()) {
        // Patience counts from the last step of this part, or from the beginning of the drawing.
        // Owners already known as silent are passed over at once.
        if (!silent.contains(turn.owner) && now - turn.answered < patience)
            return Progress::Waiting;
        silent.insert(turn.owner);
        turn.leftOut = true;
        ++next;
        return Progress::More;
    }

    silent.erase(turn.owner);
    turn.answered = now;
    // The pass finds the place of this drawing in mapPlace, even if the map has moved on since.
    const MapPlace current = std::exchange(mapPlace, place);
    if (!std::exchange(turn.begun, true))
        turn.pass->Begin();
    // What is drawn may ask for a restart.
    auto pass = std::move(turn.pass);
    // A restart in here clears turns. The local pointer keeps the pass alive until its step is
    // over, and the reference turn must not be used afterwards.
    const bool more = pass->Step();
    mapPlace = current;
    if (!running)
        return rest();
    turns[next].pass = std::move(pass);
    if (!more)
        ++next;
    return Progress::More;
}

void MapPicture::end()
{
    Publish();
    // After Publish, which sets it to false for pictures shown half done.
    complete = true;
    running = false;
    if (std::none_of(turns.begin(), turns.end(), [](const Turn& turn) { return turn.leftOut; }))
        turns.clear();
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
    // At the same scale it goes to whole pixels and isn't resampled. Stretched, it is drawn only
    // if it meets the clip: a painter without clipping has an empty rectangle there and gets
    // nothing.
    if (now.SameScale(shown->place))
        painter.drawImage(target.topLeft().toPoint(), shown->image);
    else if (target.intersects(painter.clipBoundingRect())) {
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawImage(target, shown->image);
    }
}
