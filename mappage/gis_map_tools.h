#pragma once

#include "mappage/page_tool.h"

/// Draws a path, with its length at every point. A measured distance stays on the map until the next click; a
/// route is handed over when it is finished.
class CGisMapTools : public PageTool
{
public:
    using PageTool::PageTool;

    /// Adds a point, unless there is one already.
    void OnLButtonDown(const MapMouse& mouse) override;
    void OnLButtonDblClk(const MapMouse& mouse) override;
    /// Takes the point under the mouse back.
    void OnRButtonDown(const MapMouse& mouse) override;
    void OnDeActive() override { Cancel(); }
    void Draw(QPainter& painter) override;
    bool IsBegun() const override { return !finished && PageTool::IsBegun(); }

private:
    std::vector<PointD>::const_iterator pointAt(const QPoint& pixel) const;

    bool finished = false; ///< and still shown
};
