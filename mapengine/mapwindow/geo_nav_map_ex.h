#pragma once

#include "mapengine/mapwindow/map_widget.h"

class CGeoDragNavFrame;

/// An overview of another map, the main one: it follows it on a smaller scale and frames what it shows.
/// Dragging the frame moves the main map.
///
/// The host gives it layers. Their coordinate system may be another than the main map's.
class MAPWINDOW_EXPORT CGeoNavMapEx : public MapWidget
{
    Q_OBJECT

public:
    /// The main map outlives the overview.
    explicit CGeoNavMapEx(CGeoMap& mainMap, QWidget* parent = nullptr);

    /// To be called with what the main map shows (its PJ) after each of its movements.
    void SetCurMapBound(const RectB& box);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void showAround(const RectB& box);

    CGeoMap& mainMap;
    CGeoDragNavFrame* frame; ///< the map owns it
    RectB followed;          ///< what the main map shows
};
