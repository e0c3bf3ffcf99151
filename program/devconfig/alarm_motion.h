#pragma once

#include "netclient/devcontrol/alarm_param.h"
#include "program/devconfig/item_page.h"
#include "program/devconfig/marked_picture.h"

/// The cells of a picture in which movement counts. A click marks or clears one; a drag does so once with
/// each cell of the rectangles that it spans.
class CMoveStatic : public MarkedPicture
{
    Q_OBJECT

public:
    explicit CMoveStatic(CDunmarrowApp& app);

    /// PAL pictures have 12 rows of cells, NTSC pictures 10.
    void setCells(const MotionGrid& cells, int rows);
    const MotionGrid& cells() const { return marked; }
    void markAll(bool marked);

protected:
    void drawMarks(QPainter& painter, const QRect& picture) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    /// Column and row of a cell; nothing beside the picture.
    std::optional<QPoint> cellAt(const QPoint& point) const;
    void toggle(const QPoint& from, const QPoint& to);

    MotionGrid marked{};
    MotionGrid toggled{}; ///< during the drag
    int rows = 12;
    std::optional<QPoint> start; ///< of the drag
};

/// What the device does when something moves before a camera.
class CAlarmMotion : public CameraPage<MotionParam>
{
    Q_OBJECT

public:
    explicit CAlarmMotion(CDunmarrowApp& app);

private:
    void valuesShown() override;

    CMoveStatic* grid;
};
