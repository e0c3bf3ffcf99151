#include "mappage/following.h"

#include <algorithm>
#include <utility>

#include "support/base/time.h"

using namespace std::chrono_literals;

void Following::Touch()
{
    lastInput = Clock::steady();
}

void Following::Ask()
{
    lastAsked = Clock::steady();
}

bool Following::IsAtRest() const
{
    constexpr auto lookingTime = 30s; // at what the operator has asked for, or moved the map to
    return !held && Clock::steady() - std::max(lastInput, lastAsked) >= lookingTime;
}

bool Following::Drive(const QRectF& view, int border, const QPointF& from, const QPointF& to)
{
    const QRectF middle = view.adjusted(border, border, -border, -border);
    const auto drivesOut = [&](const QRectF& area) { return area.contains(from) && !area.contains(to); };
    catchUp = !middle.contains(to) && (catchUp || drivesOut(middle) || drivesOut(view));
    return !held && std::exchange(catchUp, false);
}
