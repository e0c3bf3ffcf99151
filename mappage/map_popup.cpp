/*
 * Lays out a text as HTML rows in a frame of fixed width, places it above or below a tip, and
 * paints frame, tail and shadow itself. Show stores the text and the tip and decides the side. The
 * frame, the video link and the painting are all derived from that state, so what is seen and what
 * can be clicked agree. GetSize measures with a document of its own and leaves the shown one
 * alone.
 */
#include "mappage/map_popup.h"

#include <QAbstractTextDocumentLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include "mapengine/mapwindow/map_button.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int frameWidth = 350;
constexpr int margin = 10;      ///< inside of the frame
constexpr int shadow = 6;       ///< around it
constexpr int edge = 3;         ///< coloured, on top
constexpr int titleHeight = 40; ///< from the edge to the rule
constexpr int tailHeight = 8;
constexpr int pinRadius = 18; ///< what the tail leaves free around the position

constexpr QRgb ink = 0xFF2D3E50, ruleColor = 0xFF0499D3;

QFont fontOf(const QWidget& widget, int size, bool bold = false)
{
    QFont font = widget.font();
    font.setPixelSize(size);
    font.setBold(bold);
    return font;
}

// The rows must have been laid out before. Rows 60 high give 3 + 40 + 1 + 5 + 60 + 5 + 1 + 10 =
// 125.
QSize frameAround(const QTextDocument& rows)
{
    constexpr int rule = 1;
    return {frameWidth,
            edge + titleHeight + rule + margin / 2 + int(rows.size().height()) + margin / 2 + rule + margin};
}

} // namespace

MapPopup::MapPopup(QWidget* map) : QWidget(map), videoIcon(LoadMapImage(u"VideoLink.png"_s))
{
    hide();
    // Without tracking, moves arrive only while a button is down, and the cursor would not change
    // over the link.
    setMouseTracking(true);
}

void MapPopup::layOut(QTextDocument& document, const PopupText& shown) const
{
    document.setDocumentMargin(0);
    document.setTextWidth(frameWidth - 2 * margin);
    document.setDefaultFont(fontOf(*this, 13));
    document.setHtml(shown.rows);
}

QSize MapPopup::GetSize(const PopupText& shown) const
{
    QTextDocument document;
    layOut(document, shown);
    return frameAround(document);
}

void MapPopup::Show(const PopupText& newText, const QPoint& position)
{
    text = newText;
    tip = position;
    layOut(rows, text);

    const int height = frameAround(rows).height() + tailHeight + 2 * shadow;
    const int width = frameWidth + 2 * shadow;
    // Goes below when the widget, with its shadow, would begin above the map. A frame 125 high
    // makes a widget of 145, which begins at tip.y() - 157: a tip at 156 sends it below, one at
    // 157 does not.
    below = tip.y() - pinRadius - height + shadow < 0;
    // The tip's shadow may lie over the pin, the tip may not.
    const int top = below ? tip.y() + pinRadius - shadow : tip.y() - pinRadius - height + shadow;
    // Centred on the tip, then pushed back into the map. The inner maximum keeps the upper bound
    // above the lower one, as clamp requires, on a map narrower than the pop-up.
    const int left = std::clamp(tip.x() - width / 2, -shadow, std::max(parentWidget()->width() - width, 0));
    setGeometry(left, top, width, height);
    raise();
    show();
    // The geometry may be unchanged while the text is new, and then nothing else would cause a
    // repaint.
    update();
}

QRect MapPopup::frame() const
{
    const QRect all = rect().adjusted(shadow, shadow, -shadow, -shadow);
    // The tail takes its space on the side that faces the tip.
    return below ? all.adjusted(0, tailHeight, 0, 0) : all.adjusted(0, 0, 0, -tailHeight);
}

QRect MapPopup::GetVideoLink() const
{
    if (!text.video)
        return {};
    const QSize size = videoIcon.deviceIndependentSize().toSize();
    return {frame().topLeft() + QPoint(margin, edge + (titleHeight - size.height()) / 2), size};
}

bool MapPopup::Holds(const QPoint& mouse) const
{
    // The square around the tip bridges the gap between the pin and the tail, so the mouse can
    // cross it.
    const QRect pin(tip - QPoint(pinRadius, pinRadius), QSize(2 * pinRadius, 2 * pinRadius));
    return geometry().contains(mouse) || pin.contains(mouse);
}

void MapPopup::paintEvent(QPaintEvent*)
{
    const QRect box = frame();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);

    QPainterPath shape;
    shape.addRoundedRect(QRectF(box).adjusted(0.5, 0.5, -0.5, -0.5), 2, 2);
    // In the widget's own coordinates, and at least 16 pixels from the frame's ends, so that the
    // tail stays on the frame when the pop-up was pushed inwards.
    const double tipX = std::clamp(tip.x() - x(), box.left() + 2 * tailHeight, box.right() - 2 * tailHeight);
    // The base lies just inside the frame, so that the union has a single outline with no line
    // across the tail.
    const double base = below ? box.top() + 1 : box.bottom(), end = base + (below ? -tailHeight : tailHeight);
    shape = shape.united([&] {
        QPainterPath tail;
        tail.addPolygon(QPolygonF{{tipX - tailHeight, base}, {tipX, end}, {tipX + tailHeight, base}});
        return tail;
    }());
    // Faint strokes of 12, 10 and so on down to 2 pixels add up to a shadow that is darkest at the
    // outline. The fill then covers their inner halves.
    for (int width = shadow; width > 0; --width)
        painter.strokePath(shape.translated(0, 1), QPen(QColor(28, 38, 48, 14), 2 * width));
    painter.fillPath(shape, QColor(0xF3F4F5));
    painter.strokePath(shape, QColor(0x8D9EAE));
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.fillRect(box.left(), box.top(), box.width(), edge, QColor(text.alarm ? 0xD4121E : ruleColor));

    const QRect content = box.adjusted(margin, edge, -margin, -margin);
    QRect head(content.topLeft(), QSize(content.width(), titleHeight));
    painter.fillRect(content.left(), head.bottom(), content.width(), 1, QColor(ruleColor));
    painter.fillRect(content.left(), content.bottom(), content.width(), 1, QColor(ruleColor));

    painter.setPen(QColor(0x5B6670));
    painter.setFont(fontOf(*this, 13));
    // The time comes first, since its width decides how much of the head is left for the title.
    painter.drawText(head, Qt::AlignRight | Qt::AlignVCenter, text.time);
    head.setRight(head.right() - painter.fontMetrics().horizontalAdvance(text.time) - margin);
    if (const QRect link = GetVideoLink(); !link.isEmpty()) {
        painter.drawPixmap(link.topLeft(), videoIcon);
        head.setLeft(link.right() + margin);
    }
    painter.setPen(QColor(0x0A6CA0));
    painter.setFont(fontOf(*this, 17, true));
    painter.drawText(head, Qt::AlignLeft | Qt::AlignVCenter,
                     painter.fontMetrics().elidedText(text.title, Qt::ElideRight, head.width()));

    // The document draws from its own origin. Anything painted after this would be shifted too.
    painter.translate(content.left(), content.top() + titleHeight + margin / 2);
    QAbstractTextDocumentLayout::PaintContext context;
    context.palette.setColor(QPalette::Text, QColor(ink));
    rows.documentLayout()->draw(&painter, context);
}

void MapPopup::mouseMoveEvent(QMouseEvent* event)
{
    setCursor(GetVideoLink().contains(event->position().toPoint()) ? Qt::PointingHandCursor
                                                                   : Qt::ArrowCursor);
}

/// The map below does not hear of clicks on the pop-up.
void MapPopup::mousePressEvent(QMouseEvent* event)
{
    event->accept();
}

void MapPopup::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton && GetVideoLink().contains(event->position().toPoint()))
        emit videoWanted();
}
