#pragma once

#include "tests/mapengine/map/map_on_paper.h"

/// A map with the pixel (100, 100) at (0, 0), that notes what its tools tell it.
class ToolMap : public MapOnPaper
{
public:
    ToolMap() : MapOnPaper({200, 200})
    {
        ShowLevel(1, {0, 0});
        heard.clear();
    }

    /// A letter for each thing the mouse does, and where: p press, r release, m move, d double click, b the
    /// middle button pressed, n moved with it, e released.
    void mouse(const QString& gesture)
    {
        for (const QString& part : gesture.split(u' ')) {
            const QStringList at = part.mid(1).split(u',');
            MapMouse mouse{{at[0].toInt(), at[1].toInt()}, {}, modifiers};
            pointer = mouse.point;
            switch (part[0].unicode()) {
            case u'p':
                held = mouse.buttons = Qt::LeftButton;
                OnLButtonDown(mouse);
                break;
            case u'r':
                held = {};
                OnLButtonUp(mouse);
                break;
            case u'm':
                mouse.buttons = held;
                OnMouseMove(mouse);
                if (pointer != mouse.point) { // a tool has moved it, and the desktop tells
                    mouse.point = pointer;
                    OnMouseMove(mouse);
                }
                break;
            case u'd':
                OnLButtonDblClk(mouse);
                break;
            case u'b':
                held = mouse.buttons = Qt::MiddleButton;
                OnMButtonDown(mouse);
                break;
            case u'e':
                held = {};
                OnMButtonUp(mouse);
                break;
            }
        }
    }

    bool MovePointer(const QPoint& pixel) override
    {
        if (pointerMoves)
            pointer = pixel;
        return pointerMoves;
    }

    QStringList heard;
    QPoint pointer;
    bool pointerMoves = true; ///< programs can move it
    Qt::MouseButtons held;
    Qt::KeyboardModifiers modifiers;

private:
    void OnToolDone() override
    {
        QStringList points;
        for (const PointD& point : GetCurToolObject()->GetPoints())
            points << QStringLiteral("%1,%2").arg(point.x).arg(point.y);
        heard << QStringLiteral("done ") + points.join(u' ');
        if (GetCurTool() == 1001)
            SetTool(TOOL_PAN); // while the other one is still at work
    }
    void OnToolCancel() override { heard << QStringLiteral("cancel"); }
    void OnMapPanClick() override { heard << QStringLiteral("click"); }
    void OnMapChanged() override { heard << QStringLiteral("changed"); }
    void OnFeatureDClick(int id, CGeoLayer&) override { heard << QStringLiteral("open %1").arg(id); }
};
