#pragma once

#include <QMargins>
#include <QRect>

/// The part of a picture that is shown enlarged: a rectangle over a small view of the whole picture.
class ZoomArea
{
public:
    /// Of the small view, in its pixels. The rectangle keeps its relative place.
    void setSize(QSize next);

    /// Width and height of the rectangle as a share of the picture's: 100 at first, then 10 to 99.
    int percent() const { return share; }
    void setPercent(int next);

    /// The operator drags the rectangle: from where it was to this distance.
    void beginDrag() { dragStart = offset; }
    void drag(QPoint way);

    QRect rect() const;
    /// What is cut off a picture of this size.
    QMargins margins(QSize picture) const;

private:
    QSize size;
    int share = 100;
    QPoint offset; ///< from the picture's middle
    QPoint dragStart;
};
