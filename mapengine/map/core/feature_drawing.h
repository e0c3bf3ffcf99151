#pragma once

#include "mapengine/map/core/clip.h"
#include "mapengine/map/core/geo_polygon.h"

class CGeoLayer;
class CGeoRender;
class QPainter;

/// What is drawn of a feature.
enum class DrawStauts
{
    Normal = 1,
    Selected = 2, ///< areas without their outline, a frame instead of a point's symbol
    Casing = 3    ///< areas without their filling
};

/// Draws a feature of a layer where the map shows it, in the style that the renderer has.
MAP_EXPORT void DrawFeature(const CFeature& feature, const CGeoLayer& layer, CGeoRender& render,
                            DrawStauts status = DrawStauts::Normal);
/// Draws pieces of a line, with the dashes that the whole line has.
MAP_EXPORT void DrawPieces(CGeoRender& render, const std::vector<LinePiece>& pieces);
/// Draws its outline with the painter's pen, a point as a square of its symbol's size. Of large ones only
/// what lies in an area: if none is given, the window.
MAP_EXPORT void DrawFeature(const CFeature& feature, const CGeoLayer& layer, QPainter& painter,
                            const QRect& area = {});

/// Finds room for a feature's name, of one or two lines, and draws it in the style that the renderer has too.
/// False when there is no room.
MAP_EXPORT bool DrawLable(const CFeature& feature, const QString& first, const QString& second,
                          const CGeoLayer& layer, CGeoRender& render, const LABEL_INFO& style);
