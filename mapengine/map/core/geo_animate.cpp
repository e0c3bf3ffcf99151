/*
 * Plays short animations on the map: a growing circle, a blinking feature and the pictures of a
 * GIF. Draw paints the present state and changes nothing, while Next moves on and returns false
 * when the animation is over. The variable showTime counts the showings that are left.
 */
#include "mapengine/map/core/geo_animate.h"

#include <QImageReader>
#include <QPainter>

#include "mapengine/map/core/feature_drawing.h"
#include "mapengine/map/core/geo_map.h"

namespace {

/// 1 + 4 + 9 + ... + n * n
double sumOfSquares(int n)
{
    // The 1.0 makes the product a double, which an int would overflow for large n. For 3 it is 3 *
    // 4 * 7 / 6 = 14.
    return n * (n + 1.0) * (2 * n + 1) / 6;
}

double screenZoom()
{
    return CRenderManager::m_RenderContex.Zoom();
}

} // namespace

// A cycle of at least 1 keeps Draw from dividing by a sum of 0.
CGeoAnimate::CGeoAnimate(const PointD& position, QRgb fillColor, QRgb outlineColor, int size, int cycle)
    : position(position),
      cycle(std::max(cycle, 1)),
      fillColor(fillColor),
      outlineColor(outlineColor),
      size(size)
{
}

/// It grows quickly, then slowly.
void CGeoAnimate::Draw(const CGeoMap& map, QPainter& painter) const
{
    // The share still to grow, which is also the opacity. With a cycle of 10, frame 1 leaves 285 /
    // 385 = 0.74, so a quarter of the size is reached at once; frame 10 leaves 0, full size and
    // invisible. The 1e-9 keeps floor from losing a pixel to rounding.
    const double left = sumOfSquares(cycle - frame) / sumOfSquares(cycle);
    const double radius = std::floor((1 - left) * size + 1e-9) * screenZoom();
    // The outline below is one zoomed pixel smaller and would have no radius left.
    if (radius <= screenZoom())
        return;
    const QPointF middle = map.PJtoDev(position);
    QRadialGradient fill(middle, radius);
    fill.setColorAt(0, Qt::transparent);
    fill.setColorAt(1, QColor::fromRgba(fillColor));
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(left);
    painter.setPen(Qt::NoPen);
    painter.setBrush(fill);
    painter.drawEllipse(middle, radius, radius);
    painter.setPen(QPen(QColor::fromRgba(outlineColor), 0.5 * screenZoom()));
    painter.setBrush(Qt::NoBrush);
    painter.drawEllipse(middle, radius - screenZoom(), radius - screenZoom());
    painter.restore();
}

bool CGeoAnimate::Next(const CGeoMap&)
{
    // Compares before counting: with a cycle of 3 the frames run 1, 2, 3, 1, and the return to 1
    // uses up one showing.
    if (frame++ >= cycle) {
        frame = 1;
        --showTime;
    }
    return showTime > 0;
}

// Features

CGeoFeatureAnimate::CGeoFeatureAnimate(CGeoLayer& layer, std::unique_ptr<CFeature> feature, QRgb color,
                                       int penWidth)
    : CGeoAnimate({}, 1), layer(&layer), feature(std::move(feature)), color(color), penWidth(penWidth)
{
}

void CGeoFeatureAnimate::Draw(const CGeoMap& map, QPainter& painter) const
{
    // Blinks by showing the feature at odd counts. The layer may have left the map meanwhile, so
    // it is looked up before its pointer is used.
    if (showTime % 2 == 0 || !map.GetGeoLayerList()->IsLayerVaild(layer))
        return;
    painter.save();
    painter.setPen(QPen(QColor::fromRgba(color), penWidth * screenZoom()));
    painter.setBrush(QColor::fromRgba(color));
    DrawFeature(*feature, *layer, painter);
    painter.restore();
}

bool CGeoFeatureAnimate::Next(const CGeoMap& map)
{
    const auto now = map.GetHost()->Now();
    if (!begin)
        begin = now;
    // Goes by the host's clock, not by the number of calls, so the blinking does not depend on how
    // often the map is drawn.
    if (now - *begin > interval) {
        begin = now;
        --showTime;
    }
    return showTime > 0 && map.GetGeoLayerList()->IsLayerVaild(layer);
}

// Moving pictures

std::unique_ptr<CGeoMediaAnimate> CGeoMediaAnimate::CreateGif(const PointD& position, const QString& path)
{
    QImageReader reader(path, "gif");
    std::vector<QImage> pictures;
    // A null picture ends the reading, at the end of the file or at an error; the pictures read
    // before it are kept.
    for (QImage picture = reader.read(); !picture.isNull(); picture = reader.read())
        pictures.push_back(picture.convertToFormat(QImage::Format_ARGB32_Premultiplied));
    if (pictures.empty())
        return nullptr;
    return std::unique_ptr<CGeoMediaAnimate>(new CGeoMediaAnimate(position, std::move(pictures)));
}

void CGeoMediaAnimate::Draw(const CGeoMap& map, QPainter& painter) const
{
    // Frames count from 1, pictures from 0.
    const QImage& picture = pictures[size_t(frame - 1)];
    // The halves are whole numbers: a picture 33 pixels wide is moved by 16.
    painter.drawImage(map.PJtoDev(position) - QPointF(picture.width() / 2, picture.height() / 2), picture);
}
