#pragma once

#include "mapengine/map/core/vect_layer.h"
#include "mapengine/mapwindow/map_widget.h"

/// A plain window with a map, for what the map engine can do and the program does not offer yet: tests and
/// the tour drive it.
class MapHostWindow : public MapWidget
{
public:
    explicit MapHostWindow(const QSize& size = {800, 520})
    {
        SetWaterPrintString({});
        SetMapBkColor(0xffd6dcce);
        resize(size);
        show();
    }

    /// Adds a layer of a dataset, which is shown as soon as it is open.
    CGeoVectLayer* AddDataset(const QString& source, const QString& dataset)
    {
        auto* layer = GetGeoLayerList()->AddLayer(std::make_unique<CGeoVectLayer>(*this, dataset));
        ++opening;
        layer->Open(source, dataset);
        return layer;
    }

    int opening = 0;    ///< layers whose data is still to come
    QStringList errors; ///< why layers could not be opened

private:
    void OnLayerOpen(CGeoLayer& layer, const QString& error) override
    {
        --opening;
        if (!error.isEmpty())
            errors << layer.GetLayerName() + QStringLiteral(": ") + error;
        RedrawMap();
    }
};
