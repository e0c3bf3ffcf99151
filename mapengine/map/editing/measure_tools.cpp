#include "mapengine/map/editing/measure_tools.h"

#include <numeric>

#include <QPainter>

#include "mapengine/map/core/geo_map.h"
#include "support/base/text.h"
#include "support/geometry/geo_algorithm.h"

CGeoDistance::CGeoDistance(CGeoMap& map) : CGeoTools(map, TOOL_DISTANCE, STYLE_POLYLINE, CURSOR_CROSS)
{
    rubberBand = false;
}

double CGeoDistance::GetLength() const
{
    return std::accumulate(lengths.begin(), lengths.end(), 0.0);
}

/// Without a coordinate system map units count as metres, as for the scale bar.
void CGeoDistance::OnLButtonUp(const MapMouse&)
{
    const size_t count = GetPoints().size();
    if (count < 2) {
        lengths.clear();
        return;
    }
    const PointD &from = GetPoints()[count - 2], &to = GetPoints()[count - 1];
    lengths.push_back(map.GetSpatialRef()
                          ? CGeoAlgorithm::getDistanceByLonLat(map.PJtoBL(from), map.PJtoBL(to))
                          : from.Distance(to));
    map.FreshToolsDraw();
}

void CGeoDistance::OnRButtonDown(const MapMouse&)
{
    if (lengths.empty())
        return;
    lengths.pop_back();
    map.FreshToolsDraw();
}

void CGeoDistance::Do()
{
    if (GetPoints().size() > 1)
        CGeoTools::Do();
}

void CGeoDistance::Draw(QPainter& painter)
{
    CGeoTools::Draw(painter);
    if (GetPoints().empty())
        return;
    const double pixel = CRenderManager::m_RenderContex.Zoom();
    QPolygonF line;
    for (const PointD& point : GetPoints())
        line << map.PJtoDev(point);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor red(0xff2020);
    // The rim makes it clear on every ground.
    painter.setPen(QPen(Qt::white, 4 * pixel, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(line);
    painter.drawLine(line.last(), lastMouse);
    painter.setPen(QPen(red, 2 * pixel));
    painter.drawPolyline(line);
    painter.setPen(QPen(red, pixel, Qt::DotLine));
    painter.drawLine(line.last(), lastMouse);
    if (line.size() > 1) {
        const double length = GetLength();
        const QString text =
            length > 1000 ? fillText(kilometres, {length / 1000}) : fillText(metres, {length});
        QFont font = painter.font();
        font.setPixelSize(qRound(13 * pixel));
        painter.setFont(font);
        const QRectF box(line.last(), painter.fontMetrics().size(0, text) + QSizeF(6, 2) * pixel);
        painter.fillRect(box, QColor(255, 255, 255, 220));
        painter.setPen(QColor(0x0000ff));
        painter.drawText(box, Qt::AlignCenter, text);
    }
    painter.restore();
}

double CGeoPolyArea::GetArea() const
{
    std::vector<PointD> places;
    for (const PointD& point : GetPoints())
        places.push_back(map.PJtoBL(point));
    if (places.size() < 3)
        return 0;
    if (map.GetSpatialRef())
        return CGeoAlgorithm::getAreaByLonLat(places.data(), int(places.size()));
    double twice = 0;
    for (size_t i = 0; i < places.size(); ++i) {
        const PointD &a = places[i], &b = places[(i + 1) % places.size()];
        twice += (a.x - places[0].x) * (b.y - places[0].y) - (b.x - places[0].x) * (a.y - places[0].y);
    }
    return std::abs(twice) / 2;
}

void CGeoPolyArea::Do()
{
    if (GetPoints().size() < 3)
        return;
    map.FreshExtern();
    CGeoTools::Do();
}
