#pragma once

#include "mapengine/mapwindow/map_widget.h"

class CGeoNavCtrl;

/// The ready map window: for programs that show a map and let people change it. Esc cancels what the map's
/// tool is doing, Delete deletes what is selected.
class MAPWINDOW_EXPORT CMapXWnd : public MapWidget
{
    Q_OBJECT

public:
    explicit CMapXWnd(QWidget* parent = nullptr);

    /// Puts a control over the map that moves it, once: that far from the upper left corner, or from the
    /// upper right one.
    void SetNavCtrl(const QPoint& offset, bool anchorLeft);

    void OnMapChanged() override;
    void OnLayerOpen(CGeoLayer& layer, const QString& error) override;

signals:
    /// The map shows another place or level, or more of it.
    void viewChanged();
    /// The data of a layer is there, or why not.
    void layerOpened(CGeoLayer* layer, const QString& error);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

    /// Deletes the selected features of a layer that is being edited, if the operator really wants it. Those
    /// that its store refuses to delete stay selected.
    void RemoveSelect();

private:
    void placeControl();

    CGeoNavCtrl* control = nullptr;
    QPoint controlOffset;
    bool controlLeft = false;
};
