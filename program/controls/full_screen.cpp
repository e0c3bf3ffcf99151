#include "program/controls/full_screen.h"

void CFullScreenHelper::Enter()
{
    if (!pane || IsFullScreen())
        return;
    place = pane->geometry();
    // As a window the pane keeps its parent, and its layout keeps its place.
    pane->setWindowFlags(Qt::Window);
    pane->showFullScreen();
}

void CFullScreenHelper::Leave()
{
    if (!IsFullScreen())
        return;
    pane->setWindowFlags(Qt::Widget);
    pane->setWindowState(Qt::WindowNoState);
    pane->setGeometry(place);
    pane->show();
}
