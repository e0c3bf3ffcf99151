/*
 * Draws the scale bar and the version mark over a finished map. Both scale the painter by the zoom
 * first, so positions and fonts count in pixels at 96 DPI, and the window size has to be divided
 * by the zoom to match.
 */
#include "mapengine/map/core/map_decorations.h"

#include <QPainter>

#include "mapengine/render/render_manager.h"

using namespace Qt::StringLiterals;

namespace {

/// Lets the painter count in pixels at 96 DPI while it lives.
class ScaledPainter
{
public:
    explicit ScaledPainter(QPainter& painter) : painter(painter)
    {
        painter.save();
        painter.scale(zoom(), zoom());
    }
    ~ScaledPainter() { painter.restore(); }

    static double zoom() { return CRenderManager::m_RenderContex.Zoom(); }

private:
    QPainter& painter;
};

QFont font(int pixels, QFont::Weight weight)
{
    QFont font;
    font.setPixelSize(pixels);
    font.setWeight(weight);
    return font;
}

/// The nearest of 1, 2 and 5 with as many zeros.
int roundLength(double metres)
{
    if (metres < 1)
        return 1;
    int leading = int(std::min(metres, 1e9)), power = 1;
    for (; leading >= 10; leading /= 10)
        power *= 10;
    // 340 gives 200 and 450 gives 500. 8 and 9 go down to 1: 800 gives 100, and DrawScaleBar makes
    // up for the short bar.
    return power * (leading == 2 || leading == 3 ? 2 : leading >= 4 && leading <= 7 ? 5 : 1);
}

} // namespace

void DrawScaleBar(QPainter& painter, const ScaleBar& look, const QSize& window, double resolution)
{
    const ScaledPainter scaled(painter);
    // One unit of the scaled painter covers zoom pixels: 2 metres for a pixel at a zoom of 1.5 are
    // 3 metres for a unit.
    const double metresPerPixel = resolution * ScaledPainter::zoom();
    int metres = roundLength(100 * metresPerPixel);
    // The negated comparison also leaves for infinity, which a resolution of 0 gives, and for NaN,
    // before the conversion to int.
    if (!(metres / metresPerPixel < window.width() / ScaledPainter::zoom() - look.left))
        return; // near a pole there is no room for a metre
    int length = int(metres / metresPerPixel);
    // At 8 metres for a pixel, 100 metres are 12 pixels; three doublings make it 800 metres and 96
    // pixels. A length of 0 would double forever.
    while (length > 0 && length < 50) {
        metres *= 2;
        length *= 2;
    }
    const double bottom = window.height() / ScaledPainter::zoom();
    const double left = look.left, right = left + length;
    const QPolygonF bar{{left, bottom - 30}, {left, bottom - 20}, {right, bottom - 20}, {right, bottom - 30}};
    const QString text = metres < 1000 ? QString::number(metres) + look.metres
                                       : QString::number(metres / 1000) + look.kilometres;
    // Set before boundingRect, which measures the text with the font of the painter.
    painter.setFont(font(12, QFont::Normal));
    const QRectF figure = painter.boundingRect(QRectF(left, bottom - 40, length, 20),
                                               Qt::AlignHCenter | Qt::AlignTop | Qt::TextDontClip, text);
    // On a plate: the names of the map would run into the figure.
    painter.fillRect((figure | bar.boundingRect()).adjusted(-4, -1, 4, 2), QColor(0xf3f4f5));
    painter.setPen(QPen(Qt::black, 2));
    painter.drawPolyline(bar);
    painter.drawText(figure, Qt::AlignCenter | Qt::TextDontClip, text);
}

void DrawVersion(QPainter& painter, const QSize& window)
{
    const ScaledPainter scaled(painter);
    painter.setFont(font(12, QFont::Bold));
    painter.setPen(QColor(0, 0, 255));
    painter.drawText(QRectF(10, window.height() / ScaledPainter::zoom() - 20, 200, 20), u"Velmora V1.03"_s);
}
