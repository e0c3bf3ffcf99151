#include "program/live/screen_ptz.h"

#include "program/controls/skin.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int middle = 4;

/// By zone, row by row, and by the parts of each zone in the same order.
constexpr int speeds[9][9] = {{8, 6, 5, 6, 5, 4, 5, 4, 2},
                              {8, 8, 8, 5, 5, 5, 2, 2, 2},
                              {5, 6, 8, 4, 5, 6, 2, 4, 5},
                              {8, 5, 2, 8, 5, 2, 8, 5, 2},
                              {},
                              {2, 5, 8, 2, 5, 8, 2, 5, 8},
                              {5, 4, 2, 6, 5, 4, 8, 6, 5},
                              {2, 2, 2, 5, 5, 5, 8, 8, 8},
                              {2, 4, 5, 4, 5, 6, 5, 6, 8}};
} // namespace

std::optional<ScreenMove> screenMove(const QRect& picture, QPoint point)
{
    if (!picture.contains(point))
        return {};
    const int column = (point.x() - picture.left()) * 9 / picture.width();
    const int row = (point.y() - picture.top()) * 9 / picture.height();
    const int zone = row / 3 * 3 + column / 3;
    if (zone == middle)
        return {};
    return ScreenMove{CameraControl::Movement(zone), 10 * speeds[zone][row % 3 * 3 + column % 3]};
}

QCursor screenCursor(CameraControl::Movement movement)
{
    static constexpr const char* names[] = {"leftup", "up",       "rightup", "left",     "",
                                            "right",  "leftdown", "down",    "rightdown"};
    return QCursor(LoadSkinImage(u"Cursor_%1.png"_s.arg(QLatin1StringView(names[movement]))));
}
