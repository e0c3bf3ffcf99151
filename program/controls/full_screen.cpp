#include "program/controls/full_screen.h"

#include <QWindow>

/// What was opened from the pane stays in front of it: the desktop keeps a window above the one that it
/// belongs to, as it was when the window appeared.
static void takeWindowsAlong(const QWidget& pane)
{
    for (QWidget* window : pane.findChildren<QWidget*>()) {
        if (!window->isWindow() || window->windowType() == Qt::Popup || !window->windowHandle())
            continue; // menus come and go
        const bool isShown = window->isVisible() && !window->isModal();
        if (isShown)
            window->hide();
        window->windowHandle()->setTransientParent(window->parentWidget()->window()->windowHandle());
        if (!isShown)
            continue;
        const bool isQuiet = window->testAttribute(Qt::WA_ShowWithoutActivating);
        window->setAttribute(Qt::WA_ShowWithoutActivating); // the page keeps the keyboard
        window->show();
        window->setAttribute(Qt::WA_ShowWithoutActivating, isQuiet);
    }
}

void CFullScreenHelper::Enter()
{
    if (!pane || IsFullScreen())
        return;
    place = pane->geometry();
    // As a window the pane keeps its parent, and its layout keeps its place.
    pane->setWindowFlags(Qt::Window);
    pane->showFullScreen();
    takeWindowsAlong(*pane);
}

void CFullScreenHelper::Leave()
{
    if (!IsFullScreen())
        return;
    pane->setWindowFlags(Qt::Widget);
    pane->setWindowState(Qt::WindowNoState);
    pane->setGeometry(place);
    pane->show();
    takeWindowsAlong(*pane);
}
