#pragma once

#include "mapengine/map/themes/color_relief.h"
#include "mapengine/map/themes/grid_layer.h"

/// Hills: a grid of heights, shaded as if the sun shone on it, and coloured by height.
class MAP_EXPORT CGeoDemLayer : public CGridLayer
{
public:
    CGeoDemLayer(CGeoMap& map, const QString& name);

    bool enableColorRelief = false;
    bool enableHillShade = true;
    bool enableAlpha = false;     ///< lets the layers below shine through
    bool hillSmooth = false;      ///< kept for other programs
    bool enableWaterTran = false; ///< nothing is drawn up to waterElevation
    bool enableLandTran = false;  ///< nothing is drawn above it
    double waterElevation = 0;
    double alt = 45;                ///< the sun's height, in degrees
    double az = 315;                ///< where it stands, in degrees from north
    double zf = 1;                  ///< heights are shown as many times higher
    double scale = 111120;          ///< heights for one unit of the grid's coordinates
    double dstNodataValue = 0;      ///< shade where there is none
    double srcNodataValue = -32767; ///< height where there is none

    CColorRelief& GetColorRelief() { return colors; }
    const CColorRelief& GetColorRelief() const { return colors; }

protected:
    Maker maker() const override;

private:
    CColorRelief colors;
};
