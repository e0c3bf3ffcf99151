#include "program/views/picture_surface.h"

#include <QPainter>

#include "program/controls/skin.h"
#include "program/controls/theme.h"

using namespace Qt::StringLiterals;

PictureSurface::PictureSurface()
{
    setAttribute(Qt::WA_OpaquePaintEvent);
}

void PictureSurface::say(Note nextNote, const QString& nextText, const QString& nextAdvice)
{
    note = nextNote;
    text = nextText;
    advice = nextAdvice;
    update();
}

void PictureSurface::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    drawPicture(painter);
    if (note == Note::None)
        return;
    constexpr int shade = 255 * 65 / 100;
    if (note == Note::Trouble && hasPicture())
        painter.fillRect(rect(), QColor(0, 0, 0, shade));

    // Icon, text and advice below each other, together in the middle.
    static const QPixmap camera = LoadSkinImage(u"Video_Idle.png"_s);
    static const QPixmap lost = LoadSkinImage(u"Video_Lost.png"_s);
    const QPixmap& icon = note == Note::Trouble ? lost : camera;
    constexpr int gap = 6;
    const int flags = Qt::AlignHCenter | Qt::TextWordWrap;
    const QRect room = rect().adjusted(8, 0, -8, 0);
    QFont font = painter.font();
    font.setPixelSize(13);
    painter.setFont(font);
    const QString words[] = {note == Note::Idle ? QString() : text, advice};
    int heights[2] = {};
    for (int i = 0; i < 2; ++i)
        heights[i] = words[i].isEmpty() ? 0 : gap + painter.boundingRect(room, flags, words[i]).height();

    const QSize iconSize = icon.deviceIndependentSize().toSize();
    int top = (height() - iconSize.height() - heights[0] - heights[1]) / 2;
    painter.drawPixmap((width() - iconSize.width()) / 2, top, icon);
    top += iconSize.height();
    for (int i = 0; i < 2; ++i) {
        painter.setPen(QColor(i == 0 ? Theme::strongText : Theme::secondText));
        painter.drawText(room.adjusted(0, top + gap, 0, 0), flags, words[i]);
        top += heights[i];
    }
}

PlayerSurface::PlayerSurface()
{
    connect(&window, &VxPlayWnd::changed, this, qOverload<>(&QWidget::update));
}

void PlayerSurface::resizeEvent(QResizeEvent*)
{
    window.setSize(size(), devicePixelRatio());
}

void PlayerSurface::showEvent(QShowEvent*)
{
    window.setShown(true);
}

void PlayerSurface::hideEvent(QHideEvent*)
{
    window.setShown(false);
}
