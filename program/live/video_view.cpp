#include "program/live/video_view.h"

#include <QPainter>

#include "program/controls/skin.h"
#include "program/controls/theme.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int shade = 255 * 65 / 100; // of 255

const QPixmap& icon(VideoView::Note note)
{
    static const QPixmap idle = LoadSkinImage(u"Video_Idle.png"_s);
    static const QPixmap lost = LoadSkinImage(u"Video_Lost.png"_s);
    return note == VideoView::Note::Trouble ? lost : idle;
}
} // namespace

VideoView::VideoView(QWidget* parent) : QWidget(parent)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    connect(&pictures, &VxPlayWnd::changed, this, qOverload<>(&QWidget::update));
}

void VideoView::setNote(Note next, const QString& nextState, const QString& nextAdvice)
{
    kind = next;
    state = nextState;
    advice = nextAdvice;
    update();
}

void VideoView::resizeEvent(QResizeEvent*)
{
    pictures.setSize(size(), devicePixelRatio());
}

void VideoView::showEvent(QShowEvent*)
{
    pictures.setShown(true);
}

void VideoView::hideEvent(QHideEvent*)
{
    pictures.setShown(false);
}

void VideoView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    pictures.paint(painter);
    if (kind == Note::None)
        return;
    if (kind == Note::Trouble && pictures.hasPicture())
        painter.fillRect(rect(), QColor(0, 0, 0, shade));

    // The icon, the state and the advice below each other, together in the middle.
    constexpr int gap = 6;
    const QRect room = rect().adjusted(8, 0, -8, 0);
    const int flags = Qt::AlignHCenter | Qt::TextWordWrap;
    QFont font = painter.font();
    font.setPixelSize(13);
    const QFontMetrics metrics(font);
    const auto heightOf = [&](const QString& text) {
        return text.isEmpty() ? 0 : metrics.boundingRect(room, flags, text).height() + gap;
    };
    const QSize iconSize = icon(kind).deviceIndependentSize().toSize();
    const int height = iconSize.height() + heightOf(state) + heightOf(advice);
    int top = (rect().height() - height) / 2;
    painter.drawPixmap((width() - iconSize.width()) / 2, top, icon(kind));
    painter.setFont(font);
    top += iconSize.height() + gap;
    painter.setPen(QColor(Theme::strongText));
    painter.drawText(room.adjusted(0, top, 0, 0), flags, state);
    painter.setPen(QColor(Theme::secondText));
    painter.drawText(room.adjusted(0, top + heightOf(state), 0, 0), flags, advice);
}
