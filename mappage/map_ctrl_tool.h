#pragma once

#include <QPixmap>
#include <QWidget>

#include "mappage/level_slider.h"

class CGisMapPage;

/// The control strip of a map page: four arrows that move the map, and its level between plus and minus.
class CMapCtrlTool : public QWidget
{
    Q_OBJECT

public:
    explicit CMapCtrlTool(CGisMapPage& page);

    /// A level that the map type does not have changes nothing.
    void MoveThumbToLevel(int level);
    int GetThumbTop() const { return thumbTop; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void press(const QPoint& point);
    void setLevel(int level);

    CGisMapPage& page;
    QPixmap strip;
    QPixmap thumb;
    LevelSlider slider;
    int thumbTop = LevelSlider::lowestThumb;
    bool dragging = false;
    int mouseY = 0; ///< of the drag
};
