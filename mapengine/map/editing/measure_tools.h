#pragma once

#include <QString>

#include "mapengine/map/editing/geo_tools.h"

/// Measures a line on the ground, and shows its length beside it. A right click takes the last length off.
class MAP_EXPORT CGeoDistance : public CGeoTools
{
public:
    explicit CGeoDistance(CGeoMap& map);

    /// Up to a kilometre, and beyond it; with a place for the number.
    QString metres = QStringLiteral("全长%.2f米");
    QString kilometres = QStringLiteral("全长%.3f公里");

    double GetLength() const; ///< in metres

    void OnLButtonUp(const MapMouse& mouse) override;
    void OnRButtonDown(const MapMouse& mouse) override;
    void Draw(QPainter& painter) override;
    void Do() override;

private:
    std::vector<double> lengths; ///< of the finished pieces
};

/// Measures an area on the ground. Hosts read and show it when they hear of it (CGeoMap::OnToolDone).
class MAP_EXPORT CGeoPolyArea : public CGeoTools
{
public:
    explicit CGeoPolyArea(CGeoMap& map) : CGeoTools(map, TOOL_POLY_AREA, STYLE_POLYGON, CURSOR_ARROW) {}

    double GetArea() const; ///< in square metres

    void Do() override;
};
