#include "program/views/grid_window.h"

#include <QApplication>
#include <QMouseEvent>

#include "program/controls/png_button.h"
#include "program/controls/skin.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int stripHeight = 14;
constexpr int baseline = 11; ///< the lowest that cuts no letter
constexpr int gap = 10;      ///< between texts
} // namespace

// --- The strip's contents ---

StripWriter::StripWriter(QPainter& painter, const QRect& room) : painter(painter), place(room)
{
    QFont font = painter.font();
    font.setPixelSize(11);
    painter.setFont(font);
}

void StripWriter::drawIcon(const QPixmap& icon)
{
    painter.drawPixmap(place.topLeft(), icon);
    place.setLeft(place.left() + icon.deviceIndependentSize().toSize().width() + 2);
}

void StripWriter::drawRecordingDot()
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(Theme::alarmIcon));
    painter.drawEllipse(QRectF(place.left(), 4, 6, 6));
    place.setLeft(place.left() + 11);
}

void StripWriter::write(const QString& text, const QColor& colour)
{
    if (place.width() <= 0)
        return;
    painter.setPen(colour);
    painter.drawText(place.left(), baseline,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, place.width()));
    place.setLeft(place.left() + widthOf(text));
}

int StripWriter::widthOf(const QString& text) const
{
    return painter.fontMetrics().horizontalAdvance(text) + gap;
}

// --- The window ---

GridWindow::GridWindow(QWidget* picture) : CCuDialog(nullptr, Place::Page), picture(picture)
{
    SetBkColor(Theme::video);
    picture->setParent(this);
}

CPngButton* GridWindow::addButton(const QString& image)
{
    auto button = new CPngButton(this);
    button->SetPngImage(image);
    button->setFocusPolicy(Qt::NoFocus);
    buttons.push_back(button);
    return button;
}

void GridWindow::SetIndex(int index)
{
    number = index;
    updateStrip();
}

void GridWindow::SetSelected(bool selected)
{
    isSelected = selected;
    updateStrip();
}

void GridWindow::SetAlarm(bool alarm)
{
    hasAlarm = alarm;
    updateStrip();
}

void GridWindow::ShowStrip(bool show)
{
    stripShown = show;
    layOut();
}

void GridWindow::updateStrip()
{
    update(0, 0, width(), stripHeight);
}

QColor GridWindow::nameColour() const
{
    const bool isFilled = isSelected || hasAlarm;
    if (!isPlaying())
        return isFilled ? Theme::secondText : Theme::disabled;
    return isFilled ? Theme::strongText : Theme::text;
}

void GridWindow::resizeEvent(QResizeEvent*)
{
    layOut();
}

void GridWindow::layOut()
{
    constexpr int rightMargin = 5;
    int x = width() - rightMargin;
    for (auto button = buttons.rbegin(); button != buttons.rend(); ++button) {
        x -= (*button)->width();
        (*button)->move(x, 0);
        (*button)->setVisible(hasStrip());
    }
    picture->setGeometry(rect().adjusted(0, hasStrip() ? stripHeight : 0, 0, 0));
    updateStrip();
}

void GridWindow::paintEvent(QPaintEvent*)
{
    if (!hasStrip())
        return;
    QPainter painter(this);
    const QRect strip(0, 0, width(), stripHeight);
    painter.fillRect(strip, QColor(HasAlarm()   ? Theme::alarmStrip
                                   : isSelected ? Theme::selection
                                                : Theme::bar));
    const int end = buttons.empty() ? width() : buttons.front()->x();
    StripWriter writer(painter, strip.adjusted(4, 0, end - width() - 4, 0));
    if (HasAlarm()) {
        static const QPixmap bell = LoadSkinImage(u"Preview_Alarm.png"_s);
        writer.drawIcon(bell);
    }
    writeStrip(writer);
}

// --- The mouse ---

void GridWindow::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    dragStart = event->position().toPoint();
    emit pressed();
}

void GridWindow::mouseMoveEvent(QMouseEvent* event)
{
    if (!dragStart || isDragged || !isMovable)
        return;
    const QPoint way = event->position().toPoint() - *dragStart;
    if (way.manhattanLength() < QApplication::startDragDistance())
        return;
    isDragged = true;
    setCursor(Qt::ClosedHandCursor);
}

void GridWindow::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton && endDrag())
        emit moved(event->globalPosition().toPoint());
}

/// Returns whether there was one.
bool GridWindow::endDrag()
{
    dragStart.reset();
    if (isDragged)
        unsetCursor();
    return std::exchange(isDragged, false);
}

/// Another window may take the release: the mouse comes back without it.
bool GridWindow::event(QEvent* event)
{
    if (event->type() == QEvent::WindowBlocked || event->type() == QEvent::Hide ||
        event->type() == QEvent::Enter)
        endDrag();
    return CCuDialog::event(event);
}

void GridWindow::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    if (!stripShown || event->position().y() > stripHeight + 1) {
        emit enlarge();
        return;
    }
    collapsed = !collapsed;
    layOut();
}
