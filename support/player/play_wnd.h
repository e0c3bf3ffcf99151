#pragma once

#include <functional>
#include <memory>

#include <QObject>
#include <QRect>

#include "support/player/export.h"

class QPainter;
class View;
class VxPlayer;

/// Where a player's pictures appear (VxPlaySetPlayWnd). The widget that shows them owns one and
///
///     - tells it the widget's size and whether it can be seen: from resizeEvent, showEvent and hideEvent;
///     - repaints itself on changed();
///     - calls paint() in its paintEvent.
///
/// It may outlive its player, and the other way round. GUI thread only.
class VXPLAY_EXPORT VxPlayWnd : public QObject
{
    Q_OBJECT

public:
    VxPlayWnd();
    ~VxPlayWnd() override;

    /// Size of the widget, and how many screen pixels each of its pixels has: pictures are scaled to it once,
    /// by the player.
    void setSize(QSize size, qreal pixelRatio = 1);
    /// Nothing is decoded for a window that is not shown. At first it is not.
    void setShown(bool shown);

    bool hasPicture() const;
    /// Covers the whole size: picture, black beside it, texts, then what VxPlayRegisterDrawFun added.
    void paint(QPainter& painter) const;

signals:
    /// There is something new to paint.
    void changed();

private:
    friend class VxPlayer;
    std::shared_ptr<View> view;     ///< shared with the player
    std::weak_ptr<VxPlayer> player; ///< nothing without one
};
