#pragma once

#include "mapengine/dxf/dxf_builder.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/vect_layer.h"

/// Every vector layer of a map as a drawing, with names, points as small circles, and a frame around the part
/// that was asked for.
class MapDxf : public CDxfBuilder
{
public:
    explicit MapDxf(const CGeoMap& map)
    {
        const CGeoLayerList& all = *map.GetGeoLayerList();
        for (int i = 0; i < all.GetLayerCount(); ++i) {
            if (auto* vector = dynamic_cast<CGeoVectLayer*>(all.GetLayer(i));
                vector && vector->GetDataProvider())
                layers.push_back(vector);
        }
        SetLayerCount(int(layers.size()) * 2 + 1);
        pointBlockName = "PLACE";
    }

private:
    void WriteLayerDef() override
    {
        for (const CGeoVectLayer* layer : layers) {
            UpdateLineStyle(layer->layerStyle);
            WriteLayer(*layer);
            UpdateLabelStyle(layer->labelInfo);
            WriteLabelLayer(*layer);
        }
        GetDxf().writeLayer(GetWriter(), DL_LayerData("FRAME", 0),
                            DL_Attributes("", 7, 100, "CONTINUOUS", 1));
    }
    void WriteBlockDef() override { GetDxf().writeBlockRecord(GetWriter(), pointBlockName); }
    void WriteBlockData() override
    {
        GetDxf().writeBlock(GetWriter(), DL_BlockData(pointBlockName, 0, 0, 0, 0));
        GetDxf().writeCircle(GetWriter(), DL_CircleData(0, 0, 0, 10),
                             DL_Attributes("0", 0, -1, "BYBLOCK", 1));
        GetDxf().writeEndBlock(GetWriter(), pointBlockName);
    }
    void WriteData() override
    {
        for (const CGeoVectLayer* layer : layers) {
            UpdateLineStyle(layer->layerStyle);
            CGeoDataSets rows = layer->SearchAllFeature();
            const int first = rows.GetFeildIndex(layer->labelField),
                      second = rows.GetFeildIndex(layer->labelField2);
            const std::string labelLayer = LabelLayerName(*layer);
            while (const CFeature* row = rows.GetNext()) {
                WriteFeature(*row, *layer);
                const std::unique_ptr<CFeature> named = row->Clone();
                if (first >= 0)
                    named->SetLabel(rows.GetFeildString(first));
                if (second >= 0)
                    named->SetLabel2(rows.GetFeildString(second));
                WriteLabel(*named, *layer, labelLayer);
            }
        }
        WriteMargin("FRAME");
    }

    std::vector<CGeoVectLayer*> layers;
};
