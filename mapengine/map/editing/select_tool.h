#pragma once

#include "mapengine/map/editing/geo_tools.h"

/// Selects the feature that is clicked; with Shift held adds it, or takes it out again.
class MAP_EXPORT CGeoSelect : public CGeoTools
{
public:
    explicit CGeoSelect(CGeoMap& map);

    void OnMouseMove(const MapMouse& mouse) override;
    void OnLButtonDown(const MapMouse& mouse) override;
    void OnLButtonUp(const MapMouse& mouse) override;
    void OnLButtonDblClk(const MapMouse& mouse) override;
    void Cancel() override;
};
