#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "support/player/scaler.h"
#include "support/player/vxplay.h"

/// What a player and one of its windows share. A window gets a new one with each player, so that a picture
/// still on its way from the player before appears nowhere.
class View : public std::enable_shared_from_this<View>
{
public:
    struct Geometry
    {
        QSize size; ///< in screen pixels
        qreal pixelRatio = 1;
        bool shown = false;
    };
    struct Picture
    {
        QImage image;
        QSize proportions; ///< those to keep; empty when the picture fills the window
    };

    View(VxPlayWnd* window, const Geometry& geometry) : window(window), place(geometry) {}

    Geometry geometry() const;
    void setGeometry(const Geometry& geometry);
    bool isShown() const;
    Picture picture() const;
    void clear();

    /// Shows a picture without these margins, if that is not what the window shows already. Only the player's
    /// task calls it.
    void show(const std::shared_ptr<const AVFrame>& picture, QMargins margins, bool keepProportions);

    /// Has the window paint itself.
    void tellWindow();
    /// Cuts the tie to a window that ends.
    void forgetWindow();

    // For the GUI thread alone:
    std::map<int, VxPlayOsd> texts;
    VxPlayDrawFun draw;

private:
    mutable std::mutex mutex; ///< guards what follows
    VxPlayWnd* window;
    bool told = false; ///< the window has yet to hear of the last change
    Geometry place;
    Picture shown;

    // For the player's task alone:
    struct Cut
    {
        QSize size;
        QMargins margins;
        bool keepProportions = false;

        bool operator==(const Cut&) const = default;
    };
    Scaler scaler;
    QImage spare;                        ///< the image before the shown one, to draw the next into
    std::weak_ptr<const AVFrame> source; ///< what the shown image was made of
    Cut cut;                             ///< and how
};

/// The largest rectangle of these proportions in the middle of an area; the whole area without proportions.
QRect fitInto(QSize area, QSize proportions);
