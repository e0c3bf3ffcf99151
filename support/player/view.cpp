/*
 * Passes pictures from the player's task to a window through a small locked state. Showing a
 * picture scales it outside the lock, swaps it in under the lock and queues a signal on the
 * window's thread; the window then fetches its copy. Further changes before that signal are
 * covered by the same one.
 */
#include "support/player/view.h"

#include "support/player/play_wnd.h"

View::Geometry View::geometry() const
{
    std::lock_guard lock(mutex);
    return place;
}

void View::setGeometry(const Geometry& geometry)
{
    std::lock_guard lock(mutex);
    place = geometry;
}

bool View::isShown() const
{
    std::lock_guard lock(mutex);
    return place.shown && !place.size.isEmpty();
}

View::Picture View::picture() const
{
    std::lock_guard lock(mutex);
    return shown;
}

void View::clear()
{
    {
        std::lock_guard lock(mutex);
        shown = {};
    }
    tellWindow();
}

void View::show(const std::shared_ptr<const AVFrame>& picture, QMargins margins, bool keepProportions)
{
    const Cut wanted{geometry().size, margins, keepProportions};
    // The weak pointer doesn't keep the frame alive; once that is gone, it equals no new picture.
    if (wanted == cut && source.lock() == picture)
        return;
    cut = wanted;
    source = picture;

    const QRect whole(0, 0, picture->width, picture->height);
    // Margins that leave nothing, or reach outside the picture, are ignored altogether.
    QRect part = whole.marginsRemoved(margins);
    if (part.isEmpty() || !whole.contains(part))
        part = whole;
    Picture next;
    if (keepProportions) {
        const AVRational pixel = picture->sample_aspect_ratio;
        next.proportions = part.size();
        // Pixels need not be square: 704 of them at 12:11 count as 768.
        if (pixel.num > 0 && pixel.den > 0)
            next.proportions.setWidth(int(qint64(part.width()) * pixel.num / pixel.den));
    }
    next.image =
        scaler.scale(*picture, part, fitInto(wanted.size, next.proportions).size(), std::move(spare));
    if (next.image.isNull())
        return;
    {
        std::lock_guard lock(mutex);
        std::swap(shown, next);
    }
    // The image shown before becomes the next target, so two buffers alternate unless a painter
    // still holds one.
    spare = std::move(next.image);
    tellWindow();
}

void View::tellWindow()
{
    std::lock_guard lock(mutex);
    if (!window || std::exchange(told, true))
        return;
    const auto tell = [view = shared_from_this(), window = window] {
        {
            std::lock_guard lock(view->mutex);
            // Cleared before the signal, so that a change made during painting is announced again.
            view->told = false;
        }
        emit window->changed();
    };
    // Only queued here, so the lambda doesn't run under the lock. It holds the view, and Qt drops
    // it if the window is destroyed first.
    QMetaObject::invokeMethod(window, tell, Qt::QueuedConnection);
}

void View::forgetWindow()
{
    std::lock_guard lock(mutex);
    window = nullptr;
}

QRect fitInto(QSize area, QSize proportions)
{
    // At least one pixel each way remains. 1920x1080 in 800x800 gives 800x450, with its top at
    // 175.
    QRect rect({}, proportions.isEmpty() ? area
                                         : proportions.scaled(area, Qt::KeepAspectRatio).expandedTo({1, 1}));
    rect.moveCenter(QRect({}, area).center());
    return rect;
}
