#include "mappage/following.h"

#include <utility>

#include "support/base/time.h"

using namespace std::chrono_literals;

/// The operator needs it to look at what they asked for.
constexpr auto lookingTime = 30s;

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
    constexpr auto rest = 5s;
    return !held && Clock::steady() - lastInput >= rest && Clock::steady() - lastAsked >= lookingTime;
}

bool Following::IsLeftAlone() const
{
    return IsAtRest() && Clock::steady() - lastInput >= lookingTime;
}

bool Following::Drive(const QRectF& view, int border, const QPointF& from, const QPointF& to)
{
    const QRectF middle = view.adjusted(border, border, -border, -border);
    const auto drivesOut = [&](const QRectF& area) { return area.contains(from) && !area.contains(to); };
    catchUp = !middle.contains(to) && (catchUp || drivesOut(middle) || drivesOut(view));
    return !held && std::exchange(catchUp, false);
}
