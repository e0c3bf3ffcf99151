#include "program/views/popup_window.h"

#include <QApplication>
#include <QScreen>

void PopupWindow::present()
{
    closeAllExcept(this);
    if (!isVisible()) {
        const QRect free = screen()->availableGeometry();
        resize(size().boundedTo(free.size()));
        QRect place = rect();
        place.moveCenter(parentWidget() ? parentWidget()->window()->geometry().center() : free.center());
        place.moveLeft(std::clamp(place.left(), free.left(), free.right() + 1 - place.width()));
        place.moveTop(std::clamp(place.top(), free.top(), free.bottom() + 1 - place.height()));
        move(place.topLeft());
    }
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
