#pragma once

#include <QPixmap>
#include <QTextDocument>
#include <QWidget>

#include "mappage/popup_text.h"

/// A small window on a map that tells about the thing at its tip.
class MapPopup : public QWidget
{
    Q_OBJECT

public:
    explicit MapPopup(QWidget* map);

    /// Shows a text above a position of the map or, where that has no room, below it.
    void Show(const PopupText& newText, const QPoint& position);
    /// The size of its frame around a text.
    QSize GetSize(const PopupText& shown) const;
    /// Whether the mouse at a position of the map still means this pop-up: it is on it, or on the way there.
    bool Holds(const QPoint& mouse) const;
    QPoint GetTip() const { return tip; }
    /// The link to the vehicle's video; empty when there is none.
    QRect GetVideoLink() const;

signals:
    void videoWanted();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void layOut(QTextDocument& document, const PopupText& shown) const;
    QRect frame() const;

    PopupText text;
    QTextDocument rows;
    QPixmap videoIcon;
    QPoint tip; ///< on the map
    bool below = false;
};
