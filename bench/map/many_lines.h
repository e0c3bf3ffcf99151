#pragma once

#include <random>

#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/mapwindow/map_widget.h"

/// A window of 1920 x 1080 pixels with 100,000 lines of ten points. The renderers must have been set up.
class ManyLines : public MapWidget
{
public:
    static constexpr int width = 1920, height = 1080, count = 100000;
    static constexpr float lineWidth = 2;

    const std::vector<CCoordSequence> lines = make(); ///< a unit is a pixel, y goes up
    CGeoVectLayer* layer = nullptr;
    int drawn = 0; ///< how often all of them were drawn

    ManyLines()
    {
        layer = GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(*this, QStringLiteral("lines")));
        layer->layerStyle.LineWidth = lineWidth;
        layer->layerStyle.FrontColor = 0xff2d3e50;
        for (const CCoordSequence& line : lines) {
            CGeoPolyLine feature(line);
            layer->AddFeature(feature);
        }
        resize(width, height);
        show();
        ShowLevel(1, {width / 2.0, height / 2.0});
        FinishDrawing();
    }

    void DrawUserData(CGeoRender&) override { ++drawn; }

private:
    static std::vector<CCoordSequence> make()
    {
        std::mt19937 random(1);
        std::vector<CCoordSequence> lines(count);
        for (CCoordSequence& line : lines) {
            double x = 100 + random() % (width - 200), y = 100 + random() % (height - 200);
            for (int i = 0; i < 10; ++i)
                line.insert(x += int(random() % 16) - 5, y += int(random() % 16) - 8);
        }
        return lines;
    }
};
