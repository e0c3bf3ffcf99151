#pragma once

#include <QPointer>
#include <QWidget>

/// Takes a pane of a window over the whole screen and back to its place, with the windows opened from it.
class CFullScreenHelper
{
public:
    explicit CFullScreenHelper(QWidget* pane) : pane(pane) {}

    void Enter();
    void Leave();
    bool IsFullScreen() const { return pane && pane->isWindow(); }

private:
    QPointer<QWidget> pane;
    QRect place; ///< in its parent, for panes without a layout
};
