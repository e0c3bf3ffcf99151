#include "program/devconfig/check_group_ctrl.h"

#include <QMouseEvent>
#include <QPainter>

#include "program/controls/texts.h"
#include "program/controls/window_messages.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int cells = 25, cellWidth = 21, cellHeight = 17, moreForAll = 40;
constexpr quint32 wholeDay = 0xFFFFFF;
} // namespace

CCheckGroupCtrl::CCheckGroupCtrl(Theme::Colour colour) : colour(colour)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void CCheckGroupCtrl::setHours(quint32 hours)
{
    marked = hours & wholeDay;
    update();
}

QSize CCheckGroupCtrl::sizeHint() const
{
    return {cells * cellWidth + moreForAll, cellHeight + 2};
}

QRect CCheckGroupCtrl::cell(int index) const
{
    if (index == 0)
        return {0, 1, cellWidth + moreForAll, cellHeight};
    return {index * cellWidth + moreForAll, 1, cellWidth, cellHeight};
}

void CCheckGroupCtrl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QFont font = painter.font();
    font.setPixelSize(11);
    painter.setFont(font);
    for (int index = 0; index < cells; ++index) {
        const bool on = index == 0 ? marked == wholeDay : marked >> (index - 1) & 1;
        const QRect place = cell(index).adjusted(1, 0, 0, 0);
        painter.fillRect(place, QColor(on ? colour : Theme::well));
        painter.setPen(QColor(!isEnabled() ? Theme::disabled : on ? Theme::edge : Theme::text));
        painter.drawText(place, Qt::AlignCenter,
                         index == 0 ? LoadText(908) : u"%1"_s.arg(index - 1, 2, 10, QChar(u'0')));
    }
}

void CCheckGroupCtrl::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    for (int index = 0; index < cells; ++index) {
        if (!cell(index).contains(event->position().toPoint()))
            continue;
        marked = index > 0 ? marked ^ (1U << (index - 1)) : marked == wholeDay ? 0 : wholeDay;
        update();
    }
}

bool CCheckGroupCtrl::event(QEvent* event)
{
    if (event->type() == ReloadTextsMessage)
        update();
    return QWidget::event(event);
}
