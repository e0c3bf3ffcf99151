#include "mappage/track_drawing.h"

#include "mappage/name_plate.h"
#include "mappage/overlay_drawing.h"
#include "mappage/tamsel_app.h"

namespace {

/// A piece of one colour.
struct Piece
{
    QRgb color;
    QPolygonF pixels;
};

/// The track in pixels. Positions that lie too close together to be told apart are left out: a day has
/// 86,400.
std::vector<Piece> piecesOf(const CGeoMap& map, const TrackLine& line, const GIS_TRACK_SEGMENT& colors,
                            qint64 until)
{
    const double nearest = 1.5 * ScreenZoom();
    std::vector<Piece> pieces;
    const auto end = line.positions.upper_bound(until);
    for (auto entry = line.positions.begin(); entry != end; ++entry) {
        const PuGpsInfo_t& gps = entry->second;
        const QPointF pixel = map.PJtoDev(map.BLtoPJ({gps.signedLng(), gps.signedLat()}));
        const bool isLast = std::next(entry) == end;
        if (!pieces.empty() && !isLast) {
            const QPointF step = pixel - pieces.back().pixels.last();
            if (QPointF::dotProduct(step, step) < nearest * nearest)
                continue;
        }
        const QRgb color = SpeedColor(colors, gps.speed);
        if (pieces.empty())
            pieces.push_back({color, {}});
        else if (pieces.back().color != color)
            pieces.push_back({color, {pieces.back().pixels.last()}});
        pieces.back().pixels << pixel;
    }
    return pieces;
}

/// The colour at 70 % over the white below it. It is mixed here so that pieces may overlap unseen.
QRgb onWhite(QRgb color)
{
    const auto mixed = [](int part) { return (part * 0xB4 + 255 * (255 - 0xB4)) / 255; };
    return qRgb(mixed(qRed(color)), mixed(qGreen(color)), mixed(qBlue(color)));
}

void drawLine(const CGeoMap& map, CGeoRender& render, const std::vector<Piece>& pieces)
{
    constexpr int lineType = 1101, width = 6;
    QPolygonF whole;
    for (const Piece& piece : pieces)
        whole += piece.pixels;
    render.UpdateLineStyle({.LineStyle = lineType, .LineWidth = float(width * ScreenZoom())});
    render.SetOutlineMode(OutlineCasing);
    DrawWay(map, render, whole);
    render.SetOutlineMode(OutlineBody);
    for (const Piece& piece : pieces) {
        render.SetFrontColor(onWhite(piece.color));
        DrawWay(map, render, piece.pixels);
    }
    render.SetOutlineMode(OutlineBoth);
    DrawArrows(map, render, whole);
}

void drawMark(CGeoRender& render, const QPointF& pixel, uint32_t symbol, quint32 text, QRgb color)
{
    constexpr int textDistance = 10;
    render.SetPointType(symbol, 0);
    render.DrawPoint(pixel, 0, AlignCenter);
    render.SetLabelStyle(9100019, 0);
    render.SetLabelFrontColor(color);
    render.DrawString(pixel.x() + textDistance * ScreenZoom(), pixel.y(), MapText(text),
                      {.align = AlignLeft});
}

uint32_t symbolOf(const TrackAlarm& alarm)
{
    constexpr uint32_t parkedTooLong = 9910090, card = 9910117, lock = 9910118;
    constexpr int cardUsed = 11;
    if (alarm.kind == TrackAlarm::Vehicle)
        return parkedTooLong;
    return alarm.subType == cardUsed ? card : lock;
}

} // namespace

QRgb SpeedColor(const GIS_TRACK_SEGMENT& colors, double speed)
{
    const auto band = std::ranges::find_if(colors.bands, [whole = std::trunc(speed)](const auto& entry) {
        return entry.from <= whole && whole < entry.to;
    });
    const bool found = colors.bySpeed && band != colors.bands.end() && band->enabled;
    return found ? band->color : colors.bands.back().color;
}

void DrawTrack(const CGeoMap& map, CGeoRender& render, const TrackLine& line, const GIS_TRACK_SEGMENT& colors,
               const TrackExtent& extent)
{
    if (line.positions.size() < 2)
        return;
    const std::vector<Piece> pieces = piecesOf(map, line, colors, extent.until);
    if (pieces.empty())
        return;
    drawLine(map, render, pieces);
    drawMark(render, pieces.front().pixels.first(), 9910038, 48, 0xFF4A8318);
    if (extent.end)
        drawMark(render, pieces.back().pixels.last(), 9910068, 99, 0xFFBE1918);
    for (const auto& [time, alarm] : line.alarms) {
        if (time > extent.until)
            break;
        render.SetPointType(symbolOf(alarm), 0);
        render.DrawPoint(map.PJtoDev(map.BLtoPJ({alarm.lng, alarm.lat})), 0, AlignCenter);
    }
}
