/*
 * Holds the pictures of the tiles in view and asks for the missing ones. Show fits cells to the
 * range being drawn, moves complete pictures that went out of view to left, and sends requests to
 * control. Answers come back through receive, which stores the picture and calls changed for a
 * redraw. After a failure the tile has to wait; retryTimer then runs retry, which requests nothing
 * itself but calls changed, so that the next Show asks again.
 */
#include "mapengine/map/tiles/visible_tiles.h"

#include "mapengine/map/core/log_center.h"
#include "support/base/time.h"

using namespace std::chrono_literals;

namespace {

std::chrono::milliseconds pauseAfter(int failures)
{
    constexpr std::chrono::milliseconds longest = 15s;
    // Gives 1, 2, 4 and 8 seconds, then 15 from the fifth failure on. The count must be at least
    // 1, or the shift would be negative.
    return failures > 4 ? longest : 1s * (1 << (failures - 1));
}

} // namespace

VisibleTiles::VisibleTiles(std::shared_ptr<const CTileProvider> provider, const HttpOptions& options,
                           Changed changed, double zoom)
    : provider(provider),
      zoom(zoom),
      changed(std::move(changed)),
      control(provider, options, zoom, [this](const TileAnswer& answer) { receive(answer); })
{
    retryTimer.setSingleShot(true);
    retryTimer.callOnTimeout([this] { retry(); });
}

void VisibleTiles::Show(int level, const TileRange& range)
{
    // Room for what the next step of the zoom replaces.
    constexpr qsizetype fewest = 100;
    // Each picture costs 1: after a view of 60 tiles there is room for 120, after one of 30 for
    // the fewest, 100.
    left.setMaxCost(std::max(fewest, 2 * qsizetype(cells.size())));
    for (auto entry = cells.begin(); entry != cells.end();) {
        const auto& [tile, cell] = *entry;
        if (tile.level == level && range.Contains(tile)) {
            ++entry;
            continue;
        }
        if (cell.request)
            control.ReleaseTile(cell.request);
        // Only complete pictures may go in, since Find and the loop below take whatever is in left
        // for complete.
        if (cell.picture.complete)
            left.insert(tile, new QImage(cell.picture.image));
        // Must come last, as tile and cell refer into the entry.
        entry = cells.erase(entry);
    }

    const auto now = Clock::steady();
    for (const TileId& tile : range.OnLevel(level)) {
        const auto [entry, isNew] = cells.try_emplace(tile);
        Cell& cell = entry->second;
        // Taken out of left, so the picture has one place at a time; the copy shares its pixels.
        if (const std::unique_ptr<QImage> known{isNew ? left.take(tile) : nullptr})
            cell.picture = {*known, true};
        if (!cell.picture.complete && !cell.request && cell.retryTime <= now && provider->IsTileValid(tile))
            cell.request = control.PushRequest(tile);
    }
}

// Gives complete pictures only; others are left to FindSubstitute, so that drawing can prefer
// finer tiles to them. The pointer may not be kept beyond the next Show, which can drop the
// picture.
const QImage* VisibleTiles::Find(const TileId& tile)
{
    const auto entry = cells.find(tile);
    if (entry != cells.end() && entry->second.picture.complete)
        return &entry->second.picture.image;
    return left.object(tile);
}

const QImage* VisibleTiles::FindSubstitute(const TileId& tile) const
{
    const auto entry = cells.find(tile);
    return entry == cells.end() || entry->second.picture.image.isNull() ? nullptr
                                                                        : &entry->second.picture.image;
}

void VisibleTiles::receive(const TileAnswer& answer)
{
    const auto entry = std::find_if(cells.begin(), cells.end(), [&](const auto& candidate) {
        return candidate.second.request == answer.request;
    });
    // The tile went out of view. If it has come back since, its cell waits for a newer number, and
    // the old answer is dropped too.
    if (entry == cells.end())
        return;
    Cell& cell = entry->second;
    if (!answer.picture.image.isNull()) {
        cell.picture = answer.picture;
        if (answer.picture.complete) {
            cell.request = 0;
            countFailure(false);
        }
        // After an incomplete picture the request stays open, as the last answer is still to come.
        return changed(entry->first);
    }

    if (answer.error != std::exchange(lastError, answer.error))
        CLogCenter::GetInstance().WriteLog(QStringLiteral("A map tile did not come: ") + answer.error);
    cell.request = 0;
    const auto pause = pauseAfter(++cell.failures);
    cell.retryTime = Clock::steady() + pause;
    // One timer serves all cells, so it is only ever moved forward: with 8 seconds left, a pause
    // of 1 second restarts it. The later ones are picked up by retry.
    if (!retryTimer.isActive() || retryTimer.remainingTimeAsDuration() > pause)
        retryTimer.start(Clock::nap(pause));
    countFailure(true);
}

/// A service may lack some tiles.
void VisibleTiles::countFailure(bool failed)
{
    constexpr int many = 8;
    failuresInRow = failed ? failuresInRow + 1 : 0;
    // It takes 8 failures in a row to begin, but one success to end. While failing is set, a
    // single failure upholds it, even if the count has just started, as when Draw hands the state
    // to a new object.
    const bool now = failed && (failing || failuresInRow >= many);
    if (std::exchange(failing, now) != now && failingChanged)
        failingChanged(now);
}

void VisibleTiles::retry()
{
    const auto now = Clock::steady();
    auto next = std::chrono::milliseconds::max();
    for (const auto& [tile, cell] : cells) {
        if (cell.failures == 0 || cell.picture.complete || cell.request)
            continue;
        // The callback must not run Show at once, which would change cells under this loop.
        if (cell.retryTime <= now)
            changed(tile);
        else
            next = std::min(next, cell.retryTime - now);
    }
    if (next != std::chrono::milliseconds::max())
        retryTimer.start(Clock::nap(next));
}
