#pragma once

#include <memory>

#include <QColor>
#include <QFont>

#include "demo/map/map_view.h"

namespace demo {

/// A name on the map: its pieces in pixels of the whole map.
struct MapName
{
    struct Piece
    {
        QString text;
        QPointF centre;
        double angle = 0; ///< degrees clockwise
    };
    std::vector<Piece> pieces;
    QRectF bounds;
    int style = 0;
};

struct NameStyle
{
    int size;
    bool bold;
    QRgb colour;
    QRgb halo;
    bool isShield = false; ///< the number of a road, framed

    QFont font() const;
};
const NameStyle& nameStyle(int style);

/// Every name that a map shows at one scale, placed once for all its tiles: those that matter more come
/// first, and one that finds no room is left out.
std::shared_ptr<const std::vector<MapName>> namesFor(const MapView& view);

} // namespace demo
