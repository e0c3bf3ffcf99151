/*
 * Draws a track as a list of small steps to be run one by one. GetParts only builds them: the
 * first step brings the cached positions up to date, thins them for the present scale and fills a
 * shared Way with pixels, and the later ones draw edge, white, colours, arrows and marks from it.
 * They must therefore run in order, which also decides what lies on top. The caches in
 * TrackDrawing outlive a drawing, while the Way goes with its steps.
 */
#include "mappage/track_drawing.h"

#include "mapengine/mapwindow/map_text.h"
#include "mappage/name_plate.h"
#include "mappage/overlay_drawing.h"

namespace {

/// A piece of one colour.
struct Piece
{
    QRgb color;
    QPolygonF pixels;
};

/// The colour at 70 % over the white below it. It is mixed here so that pieces may overlap unseen.
QRgb onWhite(QRgb color)
{
    // 0xB4 of 255 is the share of the colour: a part of 0 becomes 75, and 255 stays 255.
    const auto mixed = [](int part) { return (part * 0xB4 + 255 * (255 - 0xB4)) / 255; };
    return qRgb(mixed(qRed(color)), mixed(qGreen(color)), mixed(qBlue(color)));
}

enum LineType
{
    Edge = 1100,
    Line = 1101 ///< with white beside its colour
};

/// In a colour of its own, or what lies below that.
void drawLine(const CGeoMap& map, CGeoRender& render, LineType type, const QPolygonF& line, QRgb color = 0)
{
    constexpr int width = 6;
    render.UpdateLineStyle(
        {.LineStyle = type, .LineWidth = float(width * ScreenZoom()), .FrontColor = color});
    // Colour 0 asks for the casing only. Colours from onWhite have full alpha through qRgb, so
    // even black is not 0 and draws the body.
    render.SetOutlineMode(color ? OutlineBody : OutlineCasing);
    DrawWay(map, render, line);
    render.SetOutlineMode(OutlineBoth);
}

/// What the parts of one drawing share.
struct Way
{
    std::vector<Piece> pieces;
    QPolygonF whole;
};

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
    // The fraction is cut off and the upper limit excluded: with bands 0 to 60 and 60 to 80, a
    // speed of 59.9 counts as 59 and stays in the first, while 60 goes to the second.
    const auto band = std::ranges::find_if(colors.bands, [whole = std::trunc(speed)](const auto& entry) {
        return entry.from <= whole && whole < entry.to;
    });
    // The last band is also the fallback when colouring by speed is off, no band fits, or the
    // first fitting one is disabled.
    const bool found = colors.bySpeed && band != colors.bands.end() && band->enabled;
    return found ? band->color : colors.bands.back().color;
}

// Positions

void TrackDrawing::project(const CGeoMap& map, const TrackLine& line)
{
    const auto placeOf = [&map](const PuGpsInfo_t& gps) {
        return map.BLtoPJ(PointD(gps.signedLng(), gps.signedLat()));
    };
    const auto last =
        positions.empty() ? line.positions.begin() : line.positions.upper_bound(positions.back().time);
    const auto more = size_t(std::distance(last, line.positions.end()));
    // The cache is extended only if the old part of the track is unchanged. With 100 cached and 3
    // newer positions the track must hold 103; 104 means that one was put in earlier. The first
    // place is projected again to notice a map that now projects differently.
    const bool goesOn = !positions.empty() && revision == line.revision &&
                        positions.size() + more == line.positions.size() &&
                        positions.front().place.compareTo(placeOf(line.positions.begin()->second)) == 0;
    if (!goesOn) {
        positions.clear();
        thinned.clear();
        seen = 0;
        revision = line.revision;
    }
    for (auto entry = goesOn ? last : line.positions.begin(); entry != line.positions.end(); ++entry)
        positions.push_back({placeOf(entry->second), entry->first, entry->second.speed});
}

void TrackDrawing::thin(const CGeoMap& map)
{
    const double nearest = 1.5 * ScreenZoom();
    const PointD place = positions.front().place;
    const QPointF now = map.PJtoDev(PointD(place.x + 1, place.y + 1)) - map.PJtoDev(place);
    // The same scale is not quite the same number everywhere on the map.
    if (std::abs(now.x() - scale.x()) > 1e-3 * std::abs(scale.x())) {
        // The scale is kept from the last thinning, not the last call, so small changes add up
        // until they count.
        scale = now;
        thinned.clear();
        seen = 0;
    }
    // Goes on where the last call stopped. Distance is measured from the last position kept, not
    // the one just before, so a slow vehicle still gets a new point once its small steps have
    // added up.
    for (; seen < positions.size(); ++seen) {
        const Position& next = positions[seen];
        if (!thinned.empty()) {
            const PointD& before = thinned.back().place;
            const QPointF step((next.place.x - before.x) * scale.x(), (next.place.y - before.y) * scale.y());
            if (QPointF::dotProduct(step, step) < nearest * nearest)
                continue;
        }
        thinned.push_back(next);
    }
}

/// Ends with the last position, however close it is to the one before.
std::vector<TrackDrawing::Position> TrackDrawing::shownUntil(qint64 time) const
{
    const auto until = [time](const std::vector<Position>& all) {
        return std::ranges::upper_bound(all, time, {}, &Position::time);
    };
    std::vector<Position> shown(thinned.begin(), until(thinned));
    // Thinning may have left out the position reached. With positions at 10, 20 and 30, thinned to
    // 10 and 30, a time of 20 gives 10 and then 20. Both lists begin with the same position, so
    // end - 1 exists whenever shown is not empty.
    if (const auto end = until(positions); !shown.empty() && (end - 1)->time != shown.back().time)
        shown.push_back(*(end - 1));
    return shown;
}

// Drawing

std::vector<std::function<void()>> TrackDrawing::GetParts(const CGeoMap& map, CGeoRender& render,
                                                          const TrackLine& line,
                                                          const GIS_TRACK_SEGMENT& colors,
                                                          const TrackExtent& extent)
{
    constexpr size_t slices = 8; // a long way is drawn in so many
    if (line.positions.size() < 2)
        return {};
    std::vector<std::function<void()>> parts;
    const auto way = std::make_shared<Way>();
    // Map and line are held by reference and read only when the step runs, by which time the track
    // may have been emptied.
    parts.push_back([this, &map, &line, colors, extent, way] {
        if (line.positions.empty())
            return;
        project(map, line);
        thin(map);
        for (const Position& position : shownUntil(extent.until)) {
            const QPointF pixel = map.PJtoDev(position.place);
            const QRgb color = SpeedColor(colors, position.speed);
            // A new piece starts at the last pixel of the one before, so there is no gap, and each
            // stretch has the colour of the position it leads to.
            if (way->pieces.empty())
                way->pieces.push_back({color, {}});
            else if (way->pieces.back().color != color)
                way->pieces.push_back({color, {way->pieces.back().pixels.last()}});
            way->pieces.back().pixels << pixel;
            way->whole << pixel;
        }
    });
    // All of the edge is drawn before the white, which has no gaps then.
    for (const LineType type : {Edge, Line}) {
        for (size_t slice = 0; slice < slices; ++slice) {
            parts.push_back([&map, &render, way, slice, type] {
                // Neighbouring slices share a point, or gaps would show between them: of 100
                // points the first slice takes 0 to 12 and the second 12 to 25.
                const auto placeOf = [count = size_t(way->whole.size())](size_t part) {
                    return qsizetype(count * part / slices);
                };
                const qsizetype begin = placeOf(slice),
                                end = std::min(way->whole.size(), placeOf(slice + 1) + 1);
                drawLine(map, render, type, way->whole.sliced(begin, end - begin));
            });
        }
    }
    for (size_t slice = 0; slice < slices; ++slice) {
        parts.push_back([&map, &render, way, slice] {
            const size_t count = way->pieces.size();
            // Pieces are shared out by number, so some slices may draw nothing: 3 pieces fall to
            // slices 2, 5 and 7, counted from 0.
            for (size_t i = count * slice / slices; i < count * (slice + 1) / slices; ++i) {
                drawLine(map, render, Line, way->pieces[i].pixels, onWhite(way->pieces[i].color));
            }
        });
    }
    parts.push_back([&map, &render, &line, extent, way] {
        if (way->whole.isEmpty())
            return;
        DrawArrows(map, render, way->whole);
        drawMark(render, way->whole.first(), 9910038, 48, 0xFF4A8318);
        if (extent.end)
            drawMark(render, way->whole.last(), 9910068, 99, 0xFFBE1918);
        for (const auto& [time, alarm] : line.alarms) {
            if (time > extent.until)
                break;
            render.SetPointType(symbolOf(alarm), 0);
            render.DrawPoint(map.PJtoDev(map.BLtoPJ({alarm.lng, alarm.lat})), 0, AlignCenter);
        }
    });
    return parts;
}
