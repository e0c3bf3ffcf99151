#pragma once

#include "mapengine/map/editing/geo_tools.h"

/// The map's own tool: drags the map, whose layers are drawn when it is let go. Cancelling it clears
/// selections.
class MAP_EXPORT CPan : public CGeoTools
{
public:
    explicit CPan(CGeoMap& map);

    void OnMouseMove(const MapMouse& mouse) override;
    void OnLButtonDown(const MapMouse& mouse) override;
    void OnLButtonUp(const MapMouse& mouse) override;
    void OnLButtonDblClk(const MapMouse&) override {}
    using CGeoTools::Draw;
    void Draw(QPainter&) override {}
    void Do() override {}
    void Cancel() override;

private:
    QPoint press;
    QPoint last;
};

/// Drags the map and has its layers drawn on the way.
class MAP_EXPORT CGeoPan : public CGeoTools
{
public:
    explicit CGeoPan(CGeoMap& map);

    void OnMouseMove(const MapMouse& mouse) override;
    void OnLButtonDown(const MapMouse& mouse) override;
    void OnLButtonUp(const MapMouse& mouse) override;
    void OnLButtonDblClk(const MapMouse&) override {}
    using CGeoTools::Draw;
    void Draw(QPainter&) override {}

private:
    QPoint last;
};

/// Shows a dragged rectangle as large as whole levels allow; a click is one level.
class MAP_EXPORT CGeoZoomIn : public CGeoTools
{
public:
    explicit CGeoZoomIn(CGeoMap& map);

    void Do() override;
};
