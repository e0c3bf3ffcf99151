#pragma once

#include <QWheelEvent>

/// Counts the notches of a wheel. Fine wheels and touchpads tell each of them in parts.
class WheelNotches
{
public:
    /// How many are complete with this turn: positive away from the operator, negative towards them.
    int add(const QWheelEvent& event)
    {
        rest += event.angleDelta().y();
        const int notches = rest / QWheelEvent::DefaultDeltasPerStep;
        rest -= notches * QWheelEvent::DefaultDeltasPerStep;
        return notches;
    }

private:
    int rest = 0;
};
