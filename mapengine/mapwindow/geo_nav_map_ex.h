#pragma once

#include "mapengine/mapwindow/map_widget.h"

class CGeoDragNavFrame;

/// An overview of another map, the main one, with a frame around what that shows. Dragging the frame moves
/// the main map.
///
/// The host gives it layers. Their coordinate system may be another than the main map's.
class MAPWINDOW_EXPORT GeoNavMapBase : public MapWidget
{
    Q_OBJECT

public:
    /// The main map outlives the overview.
    explicit GeoNavMapBase(CGeoMap& mainMap, QWidget* parent = nullptr);

    /// To be called with what the main map shows (its PJ) after each of its movements.
    virtual void SetCurMapBound(const RectB& box) = 0;

protected:
    void wheelEvent(QWheelEvent* event) override;

    /// Frames what the main map shows. Where that lies in the overview's own coordinates.
    RectB frameMain(const RectB& box);

private:
    CGeoMap& mainMap;
    CGeoDragNavFrame* frame; ///< the map owns it
};

/// An overview that follows the main map on a smaller scale.
class MAPWINDOW_EXPORT CGeoNavMapEx : public GeoNavMapBase
{
    Q_OBJECT

public:
    using GeoNavMapBase::GeoNavMapBase;

    void SetCurMapBound(const RectB& box) override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void showAround(const RectB& box);

    RectB followed; ///< what the main map shows
};
