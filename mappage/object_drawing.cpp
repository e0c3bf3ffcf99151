/*
 * Draws fixed points, route lines, found places and fences, each by setting styles on the render
 * and then calling for the shape. A style holds for the calls after it, so each function sets its
 * own before it draws. Places go from degrees to map coordinates and from there to pixels.
 */
#include "mappage/object_drawing.h"

#include "mapengine/mapwindow/map_text.h"
#include "mappage/name_plate.h"
#include "mappage/overlay_drawing.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QRgb nameColor = 0xFF2D3E50;

uint32_t symbolOf(const GIS_FIXED_POINT& point)
{
    constexpr uint32_t petrolStation = 9910001, oilDepot = 9910003, carPark = 9910005;
    // Tested first, so a name with both words is a car park. A name with neither gets the petrol
    // station.
    if (point.SpecialityName.contains(u"停车场"_s))
        return carPark;
    return point.SpecialityName.contains(u"油库"_s) ? oilDepot : petrolStation;
}

} // namespace

void DrawFixedPoints(const CGeoMap& map, CGeoRender& render, std::span<const GIS_FIXED_POINT> points)
{
    constexpr int detailLevels = 5;   // above the smallest one, names and ranges are shown
    constexpr int smallestRange = 32; // at 96 DPI, as nameDistance
    constexpr int nameDistance = 10;
    // The view is turned into degrees once, so that points outside can be skipped before they are
    // projected.
    const RectB view = map.PJtoBL(map.GetViewBox());
    // With a smallest level of 5, details begin at level 10.
    const bool detailed = map.GetCurLevel() >= map.GetMinVisibleLevel() + detailLevels;
    const double zoom = ScreenZoom(), metresPerPixel = map.GetGroundResolution() * zoom;
    render.SetLabelStyle(9100019, 0);
    render.SetLabelFrontColor(nameColor);
    for (const GIS_FIXED_POINT& point : points) {
        const PointD place(point.lng, point.lat);
        if (point.FixedType != 0 || map.GetCurLevel() < point.MapLevel || !view.ptInRect(place))
            continue;
        const QPointF pixel = map.PJtoDev(map.BLtoPJ(place));
        if (detailed) {
            // Compares in metres: at 2 metres per pixel, ranges from 64 metres are drawn.
            if (point.radius >= smallestRange * metresPerPixel) {
                render.UpdateFillStyle({.BackColor = 0x78FFFFFF});
                // After the fill, whose style has a line too.
                render.UpdateLineStyle({.LineWidth = float(zoom), .FrontColor = 0x78FF0000});
                DrawArea(map, render, GeodesicCircle(place, point.radius));
            }
            render.DrawString(pixel.x() + nameDistance * zoom, pixel.y(), point.SpecialityName,
                              {.align = AlignLeft});
        }
        // The symbol comes last, so that it lies over the range.
        render.SetPointType(symbolOf(point), 0);
        render.DrawPoint(pixel + QPointF(zoom, zoom), 0, AlignCenter);
    }
}

void DrawPreLine(const CGeoMap& map, CGeoRender& render, const GIS_PRELINE& line)
{
    constexpr int lineType = 1102, width = 4;
    render.UpdateLineStyle(
        {.LineStyle = lineType, .LineWidth = float(width * ScreenZoom()), .FrontColor = 0xB4FF6803});
    // Projected once and used for both the way and its arrows, which are drawn after it to lie on
    // top.
    const QPolygonF corners = ToPixels(map, PlacesOf(line.points));
    DrawWay(map, render, corners);
    DrawArrows(map, render, corners);
}

QString LengthText(const GIS_PRELINE& line, size_t point)
{
    // The first point has a text in place of a zero. The others turn metres into kilometres: 1500
    // becomes "1.500 Km". The index must lie within the line's points.
    return point == 0 ? MapText(48) : fillText(u"%0.3f Km"_s, {line.points[point].length / 1000});
}

uint32_t FoundPlaceType(size_t index)
{
    constexpr uint32_t first = 9910064, further = 9910063;
    constexpr size_t marks = 27; // the letters and one more
    // The indices 0 to 26 get 9910064 to 9910090, one each; from 27 on, places share 9910063.
    return index < marks ? first + uint32_t(index) : further;
}

void DrawFoundPlaces(const CGeoMap& map, CGeoRender& render, const std::vector<PlaceResult>& places)
{
    for (size_t i = 0; i < places.size(); ++i) {
        render.SetPointType(FoundPlaceType(i), 0);
        render.DrawPoint(map.PJtoDev(map.BLtoPJ(places[i].position)), 0, AlignCenter);
    }
}

void DrawFence(const CGeoMap& map, CGeoRender& render, const GIS_ENCLOSURE& fence)
{
    constexpr int lineType = 1103, fillType = 2101;
    render.UpdateLineStyle({.LineStyle = lineType});
    render.UpdateFillStyle({.FillStyle = fillType});
    // FenceRing turns circles, rectangles and polygons alike into one closed ring, so a single
    // call draws each kind.
    DrawArea(map, render, FenceRing(fence));
}
