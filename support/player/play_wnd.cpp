/*
 * Paints what a player has put into the shared View, and passes the widget's size and visibility
 * back the same way. The setters write a changed geometry into the View and wake the player, which
 * scales and decodes accordingly; paint() draws what lies there at that moment. The window holds
 * its player only weakly and asks for it anew each time.
 */
#include "support/player/play_wnd.h"

#include <QPainter>

#include "support/player/player.h"
#include "support/player/view.h"

namespace {
void drawText(QPainter& painter, const VxPlayOsd& osd)
{
    QFont font;
    font.setPixelSize(osd.height * 4 / 5); // the height has room for what hangs below the line
    painter.setFont(font);
    const QString text = painter.fontMetrics().elidedText(osd.text, Qt::ElideRight, osd.rect.width());
    // The dark edge keeps it readable on a bright picture.
    painter.setPen(Qt::black);
    painter.drawText(osd.rect.translated(1, 1), Qt::AlignLeft | Qt::AlignVCenter, text);
    painter.setPen(osd.colour);
    painter.drawText(osd.rect, Qt::AlignLeft | Qt::AlignVCenter, text);
}
} // namespace

VxPlayWnd::VxPlayWnd() : view(std::make_shared<View>(this, View::Geometry())) {}

VxPlayWnd::~VxPlayWnd()
{
    // removeWindow() cuts off the shared View and puts a fresh one in its place; the call below
    // cuts off the one then left. A View can outlive the window, as the player's run() holds
    // pointers of its own.
    if (const auto current = player.lock())
        current->removeWindow(this);
    view->forgetWindow();
}

void VxPlayWnd::setSize(QSize size, qreal pixelRatio)
{
    View::Geometry geometry = view->geometry();
    // The View counts in screen pixels: 400 x 300 at a ratio of 1.5 becomes 600 x 450.
    geometry.size = (QSizeF(size) * pixelRatio).toSize();
    geometry.pixelRatio = pixelRatio;
    view->setGeometry(geometry);
    if (const auto current = player.lock())
        current->wake();
}

void VxPlayWnd::setShown(bool shown)
{
    View::Geometry geometry = view->geometry();
    geometry.shown = shown;
    view->setGeometry(geometry);
    if (const auto current = player.lock())
        current->wake();
}

bool VxPlayWnd::hasPicture() const
{
    return !view->picture().image.isNull();
}

void VxPlayWnd::paint(QPainter& painter) const
{
    const View::Geometry geometry = view->geometry();
    const auto [image, proportions] = view->picture();
    const QRect pixels = fitInto(geometry.size, proportions);
    // The painter counts in the widget's units, so the ratio is taken out again: 600 screen pixels
    // become 400.
    const QRectF rect(QPointF(pixels.topLeft()) / geometry.pixelRatio,
                      QSizeF(pixels.size()) / geometry.pixelRatio);

    painter.save();
    if (image.isNull() || pixels.size() != geometry.size)
        painter.fillRect(QRectF({}, QSizeF(geometry.size) / geometry.pixelRatio), Qt::black);
    if (!image.isNull()) {
        // Only until the player has scaled it anew for a changed size.
        painter.setRenderHint(QPainter::SmoothPixmapTransform, image.size() != pixels.size());
        painter.drawImage(rect, image);
        for (const auto& [line, osd] : view->texts)
            drawText(painter, osd);
    }
    painter.restore();
    if (!image.isNull() && view->draw) {
        // Saved separately, so that nothing the registered function sets on the painter stays
        // behind.
        painter.save();
        view->draw(painter, rect.toRect());
        painter.restore();
    }
}
