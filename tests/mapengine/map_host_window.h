#pragma once

#include <QTest>
#include <QWindow>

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

    // A hand with a mouse

    /// Puts the mouse some pixels beside a place of the map. A tool may catch it there.
    void MoveMouse(const PointD& place, const QPoint& beside = {2, -1})
    {
        QCursor::setPos(mapToGlobal((PJtoDev(place) / devicePixelRatioF()).toPoint() + beside));
        if (!QTest::qWaitFor([this] { return ToMapPixel(GetMousePosition()).toPoint() == GetMouse().point; }))
            qWarning("the map has not heard of the mouse");
    }
    void PressMouse() { QTest::mousePress(windowHandle(), Qt::LeftButton, {}, GetMousePosition()); }
    void ReleaseMouse() { QTest::mouseRelease(windowHandle(), Qt::LeftButton, {}, GetMousePosition()); }
    void DoubleClick() { QTest::mouseDClick(windowHandle(), Qt::LeftButton, {}, GetMousePosition()); }
    QPoint GetMousePosition() const { return mapFromGlobal(QCursor::pos()); }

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
