#pragma once

#include <span>
#include <vector>

#include <QPolygonF>

#include "mapengine/render/geo_render.h"

/// A name of one or two lines, laid out around its box. Moving the box moves them.
struct LabelBox
{
    struct Line
    {
        QString text;
        QPointF start; ///< of its baseline, from the corner of the box
    };

    QRectF box; ///< pixels
    std::vector<Line> lines;
    QLineF separator{}; ///< from the corner of the box; no length when there is none
};

/// A name on its way along a line.
struct LabelRun
{
    struct Piece
    {
        QString text;  ///< a character, or a whole line of the name
        QPointF start; ///< of its baseline
        double angle;  ///< degrees, clockwise
    };

    std::vector<Piece> pieces;
    std::vector<QRectF> boxes; ///< what has to be free, character by character
};

/// How the texts of a name are drawn; vertical only where names stand for themselves.
TextInfo_st LabelTextInfo(const LABEL_INFO& style);

/// Lays a name out with the lower left corner of its box at (0, 0). The renderer has the name's style; the
/// second line may be empty.
LabelBox LayoutLabel(CGeoRender& render, const LABEL_INFO& style, const QString& first,
                     const QString& second);

// Names along a line of pixels, repeated as the style says, as far as they meet the screen. They keep their
// places on the line when the map moves.

/// Where names that stand upright have their anchors.
std::vector<QPointF> LabelStations(const LABEL_INFO& style, std::span<const QPointF> line,
                                   const QRectF& screen);
/// Straight texts that lie on the line, the second one below it.
std::vector<LabelRun> LayAlongLine(CGeoRender& render, const LABEL_INFO& style, const QString& first,
                                   const QString& second, std::span<const QPointF> line,
                                   const QRectF& screen);
/// Single characters that follow every bend. On steep lines they stand upright, one below the other.
std::vector<LabelRun> ScatterAlongLine(CGeoRender& render, const LABEL_INFO& style, const QString& text,
                                       std::span<const QPointF> line, const QRectF& screen);
