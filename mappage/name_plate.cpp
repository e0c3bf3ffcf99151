/*
 * Draws a name once into an image of screen pixels, with all sizes multiplied by the zoom, so that
 * it can be painted again and again as a plain picture.
 */
#include "mappage/name_plate.h"

#include <QApplication>
#include <QPainter>

#include "mapengine/render/render_manager.h"

double ScreenZoom()
{
    return CRenderManager::m_RenderContex.Zoom();
}

NamePlate::NamePlate(const QString& text, QRgb color)
{
    constexpr int fontSize = 12, margin = 4, above = 16; // at 96 DPI
    const double zoom = ScreenZoom();
    QFont font = QApplication::font();
    font.setPixelSize(qRound(fontSize * zoom));
    const QFontMetrics metrics(font);
    // Cut at 192, so that with both margins the plate is at most 200 wide at 96 DPI.
    const QString shown = metrics.elidedText(text, Qt::ElideRight, qRound((widest - 2 * margin) * zoom));
    const QSize size(metrics.horizontalAdvance(shown) + qRound(2 * margin * zoom),
                     metrics.height() + qRound(margin / 2 * zoom));

    image = QImage(size, QImage::Format_RGB32);
    image.fill(0xFFF3F4F5);
    QPainter painter(&image);
    painter.setPen(QPen(QColor(0x8D9EAE), qRound(zoom), Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
    // A pen is centred on its path; moved in by half its width, the whole line lies inside the
    // image.
    const double half = qRound(zoom) / 2.0;
    painter.drawRect(QRectF({}, QSizeF(size)).adjusted(half, half, -half, -half));
    painter.setFont(font);
    painter.setPen(QColor(color));
    painter.drawText(image.rect(), Qt::AlignCenter, shown);
    // At zoom 1 a plate of 60 by 17 gets (-30, -33).
    corner = {-size.width() / 2, -size.height() - qRound(above * zoom)};
}
