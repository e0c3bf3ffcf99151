#pragma once

#include <QImage>

#include "mapengine/map/core/geo_layer.h"
#include "mapengine/map/core/map_host.h"
#include "mapengine/map/core/map_view.h"
#include "mapengine/map/editing/geo_tools.h"

/// The uppermost feature at a pixel that can be selected, of one layer or of all.
MAP_EXPORT CGeoLayer::Hit FeatureAt(const CGeoMap& map, const QPoint& pixel, const CGeoLayer* only = nullptr);

/// Selects the feature that is clicked; with Shift held adds it, or takes it out again. When a feature of the
/// current layer is held for a moment, all that is selected can be dragged, as far as its layers let it.
class MAP_EXPORT CGeoSelect : public CGeoTools
{
public:
    explicit CGeoSelect(CGeoMap& map);
    ~CGeoSelect() override;

    void OnMouseMove(const MapMouse& mouse) override;
    void OnLButtonDown(const MapMouse& mouse) override;
    void OnLButtonUp(const MapMouse& mouse) override;
    void OnLButtonDblClk(const MapMouse& mouse) override;
    void OnTimer(int id) override;
    void OnDeActive() override { letGo(); }
    void BreakDrag() override;
    void Cancel() override;
    void Draw(QPainter& painter) override;

protected:
    /// Whether a press on a feature of the layer may begin a drag.
    virtual bool IsDragEnable(const CGeoLayer& layer) const;

private:
    void beginDrag();
    bool isPictureRight(const PointD& to) const;
    void drawPicture(const PointD& to);
    void moveSelected(const PointD& to);
    void letGo();

    struct Dragged
    {
        const CGeoLayer* layer;
        std::vector<std::unique_ptr<CFeature>> features; ///< copies: no store is asked on the way
    };
    std::vector<Dragged> dragged;
    /// What they looked like at some step. Thousands can't be drawn at each: their picture goes along.
    struct Picture
    {
        PointD from;
        PointD to;
        MapPlace place;
        QRect reach;  ///< nothing beyond it is drawn
        QImage image; ///< the offset says where it lies
    };
    std::optional<Picture> picture;
    bool armed = false;    ///< a feature is held, and may yet be dragged
    bool dragging = false; ///< from the last point
    QPoint press;
    IMapHost::Clock::time_point pressTime;
};

/// Selects what meets an area, in the uppermost layer that has something there; with Shift held more of the
/// layer in which something is selected.
class MAP_EXPORT CGeoAreaSelect : public CGeoTools
{
public:
    using CGeoTools::CGeoTools;

    void Do() override;

private:
    /// In map coordinates; none while points are missing.
    virtual std::optional<CGeoPolygon> area() const = 0;
};

class MAP_EXPORT CGeoRectSelect : public CGeoAreaSelect
{
public:
    explicit CGeoRectSelect(CGeoMap& map)
        : CGeoAreaSelect(map, TOOL_RECT_SELECT, STYLE_RECTANGLE, CURSOR_SELECT)
    {
    }

private:
    std::optional<CGeoPolygon> area() const override;
};

class MAP_EXPORT CGeoCircleSelect : public CGeoAreaSelect
{
public:
    explicit CGeoCircleSelect(CGeoMap& map)
        : CGeoAreaSelect(map, TOOL_CIRCLE_SELECT, STYLE_CIRCLE, CURSOR_ARROW)
    {
    }

private:
    std::optional<CGeoPolygon> area() const override;
};

class MAP_EXPORT CGeoPolySelect : public CGeoAreaSelect
{
public:
    explicit CGeoPolySelect(CGeoMap& map) : CGeoAreaSelect(map, TOOL_POLY_SELECT, STYLE_POLYGON, CURSOR_ARROW)
    {
        capturesMouse = true;
    }

private:
    std::optional<CGeoPolygon> area() const override;
};

/// Selects the feature that is clicked, and tells the host of it as of a double click.
class MAP_EXPORT CGeoInfoView : public CGeoTools
{
public:
    explicit CGeoInfoView(CGeoMap& map) : CGeoTools(map, TOOL_INFO_VIEW, STYLE_POINT, CURSOR_SELECT) {}

    void OnLButtonDown(const MapMouse& mouse) override;
};
