#pragma once

#include "mapengine/mapwindow/geo_nav_map_ex.h"

/// An overview that always shows the same part of the map, and frames in it what the main map shows.
class MAPWINDOW_EXPORT CGeoNavMap : public GeoNavMapBase
{
    Q_OBJECT

public:
    using GeoNavMapBase::GeoNavMapBase;

    /// What is shown, in the overview's own map coordinates.
    void SetNavBound(const RectB& box);
    /// Lets the map fill the window, and so show more than that; else the rest of the window is white.
    void EnableForceFill(bool on);
    void SetCurMapBound(const RectB& box) override;

protected:
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    QRectF GetMapArea() const override;

private:
    void showExtent();

    RectB extent;
    bool forceFill = false;
};
