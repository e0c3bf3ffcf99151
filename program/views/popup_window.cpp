#include "program/views/popup_window.h"

#include <QApplication>
#include <QScreen>

void PopupWindow::place()
{
    if (isVisible())
        return;
    const QRect free = screen()->availableGeometry();
    resize(size().boundedTo(free.size()));
    QRect place = rect();
    place.moveCenter(parentWidget() ? parentWidget()->window()->geometry().center() : free.center());
    place.moveLeft(std::clamp(place.left(), free.left(), free.right() + 1 - place.width()));
    place.moveTop(std::clamp(place.top(), free.top(), free.bottom() + 1 - place.height()));
    move(place.topLeft());
}

void PopupWindow::appear()
{
    place();
    setAttribute(Qt::WA_ShowWithoutActivating);
    show();
    setAttribute(Qt::WA_ShowWithoutActivating, false);
}

void PopupWindow::present()
{
    closeAllExcept(this);
    place();
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    activateWindow();
}

void PopupWindow::closeAllExcept(const PopupWindow* kept)
{
    for (QWidget* window : QApplication::topLevelWidgets()) {
        auto popup = qobject_cast<PopupWindow*>(window);
        if (popup && popup != kept && popup->isVisible())
            popup->close();
    }
}
