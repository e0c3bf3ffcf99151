#include "program/views/popup_window.h"

#include <QApplication>
#include <QScreen>
#include <QWindow>

/// Over its parent, as far as the screen lets it.
static void centre(QWidget& window)
{
    if (window.isVisible())
        return;
    const QWidget* parent = window.parentWidget();
    // Its frame comes with the window; that of its parent is as wide.
    const QWindow* framed = parent ? parent->window()->windowHandle() : nullptr;
    const QMargins frame = framed ? framed->frameMargins() : QMargins();
    const QRect free = window.screen()->availableGeometry().marginsRemoved(frame);
    window.resize(window.size().boundedTo(free.size()));
    QRect place = window.rect();
    place.moveCenter(parent ? parent->window()->geometry().center() : free.center());
    place.moveLeft(std::clamp(place.left(), free.left(), free.right() + 1 - place.width()));
    place.moveTop(std::clamp(place.top(), free.top(), free.bottom() + 1 - place.height()));
    window.move(place.topLeft() - QPoint(frame.left(), frame.top()));
}

void showCentred(QWidget& window)
{
    centre(window);
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    window.activateWindow();
}

void showUnasked(QWidget& window)
{
    if (window.isVisible())
        return;
    window.show();
    for (QWidget* other : QApplication::topLevelWidgets()) {
        if (other->isVisible() && qobject_cast<PopupWindow*>(other))
            other->raise();
    }
    if (QWidget* active = QApplication::activeWindow(); active && active != window.parentWidget()->window())
        active->raise(); // the last one, as it was
}

void PopupWindow::appear()
{
    centre(*this);
    setAttribute(Qt::WA_ShowWithoutActivating);
    show();
    setAttribute(Qt::WA_ShowWithoutActivating, false);
}

void PopupWindow::present()
{
    if (closeAllExcept(this))
        showCentred(*this);
}

bool PopupWindow::closeAllExcept(const PopupWindow* kept)
{
    std::vector<PopupWindow*> open; // found first: tool tips and the like go while one of them asks
    for (QWidget* window : QApplication::topLevelWidgets()) {
        auto popup = qobject_cast<PopupWindow*>(window);
        if (popup && popup != kept && popup->isVisible())
            open.push_back(popup);
    }
    for (PopupWindow* popup : open) {
        if (popup->close())
            continue;
        showCentred(*popup);
        return false;
    }
    return true;
}
