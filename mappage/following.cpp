/*
 * Decides from the times of the operator's last actions, and from where a vehicle drives, whether
 * the map may move by itself.
 */
#include "mappage/following.h"

#include <utility>

#include "support/base/time.h"

using namespace std::chrono_literals;

void Following::Touch()
{
    lastInput = Clock::steady();
}

void Following::Choose()
{
    lastChosen = Clock::steady();
}

bool Following::IsAtRest() const
{
    constexpr auto rest = 5s;
    constexpr auto lookingTime = 30s; // at what was chosen
    return !held && Clock::steady() - lastInput >= rest && Clock::steady() - lastChosen >= lookingTime;
}

bool Following::Drive(const QRectF& view, int border, const QPointF& from, const QPointF& to)
{
    const QRectF middle = view.adjusted(border, border, -border, -border);
    const auto drivesOut = [&](const QRectF& area) { return area.contains(from) && !area.contains(to); };
    // Being outside is not enough: the vehicle must drive out or be awaited already. Back in the
    // middle, the wish lapses.
    catchUp = !middle.contains(to) && (catchUp || drivesOut(middle) || drivesOut(view));
    // While held, the exchange is skipped and the wish waits.
    return !held && std::exchange(catchUp, false);
}
