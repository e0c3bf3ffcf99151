#pragma once

#include <QPixmap>
#include <QWidget>

#include "mapengine/mapwindow/export.h"

class CMapXWnd;

/// A pad with four arrows that move the map below it, and a slider for its level.
class MAPWINDOW_EXPORT CGeoNavCtrl : public QWidget
{
    Q_OBJECT

public:
    explicit CGeoNavCtrl(CMapXWnd& map);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    enum Part
    {
        None,
        ZoomIn,
        ZoomOut,
        Left,
        Right,
        Up,
        Down,
        Thumb,
        Track
    };
    Part partAt(const QPoint& point) const;
    QRect thumb() const;
    double levelHeight() const;
    void zoomTo(int y);
    void act(Part part);

    CMapXWnd& map;
    QPixmap strip;
    QPixmap thumbImage;
    Part pressed = None;
};
