#pragma once

#include "mapengine/map/editing/geo_tools.h"

class CFeature;
class CGeoLayer;

/// Moves single corners of what is selected. The mouse is held for a moment where it comes upon one; a press
/// elsewhere selects another feature.
class MAP_EXPORT CGeoReshape : public CGeoTools
{
public:
    explicit CGeoReshape(CGeoMap& map);
    ~CGeoReshape() override;

    void OnMouseMove(const MapMouse& mouse) override;
    void OnLButtonDown(const MapMouse& mouse) override;
    void OnLButtonUp(const MapMouse& mouse) override;
    void OnLButtonDblClk(const MapMouse&) override {}
    void OnDeActive() override { letGo(); }
    void BreakDrag() override;
    void Cancel() override;
    void Draw(CGeoRender& render) override;
    void Draw(QPainter& painter) override;

protected:
    // What may be reshaped; hosts narrow it down.

    virtual bool IsReshapeEnable(const CFeature& /*feature*/, int /*vertex*/) const { return true; }
    virtual bool IsReshapeEnable(const CGeoLayer& layer) const;

private:
    /// A corner of a feature, which is a copy with the coordinates of its dataset.
    struct Corner
    {
        std::unique_ptr<CFeature> feature;
        int index = 0;
        PointD place;
    };

    CGeoLayer* layer() const;
    bool isOn(const QPoint& mouse, const PointD& place, const CGeoLayer& layer) const;
    void catchCorner(const QPoint& mouse);
    void letGo();

    /// What is selected, as it was drawn last: no store is asked while the mouse moves.
    std::vector<std::unique_ptr<CFeature>> selected;
    std::optional<Corner> caught;
    bool dragging = false; ///< from the last point
    QPoint press;
};
