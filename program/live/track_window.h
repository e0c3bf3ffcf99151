#pragma once

#include "program/live/map_vehicles.h"
#include "program/views/window_grid.h"

class MapPlace;
class QLabel;

/// A map that follows one vehicle, which the operator drags here from the device tree.
class CMapTrackPreview : public GridWindow
{
    Q_OBJECT

public:
    explicit CMapTrackPreview(CDunmarrowApp& app);

    /// Follows a vehicle instead of the one before.
    void SetVehicle(const VideoRequest& next);
    void StopFollowing();
    const VideoRequest& GetVideoRequest() const override { return vehicle; }
    void EndAlarm(const DeviceId& ended) { vehicles.EndAlarm(ended); }
    CGisMapPage* page() const { return map; }

    void ReloadTexts() override;
    void ResetContent() override;

protected:
    void writeStrip(StripWriter& strip) const override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    CMapTrackPreview(CDunmarrowApp& app, MapPlace* place);
    void showTrack(bool show);
    void updateButtons();

    CDunmarrowApp& app;
    CGisMapPage* const map;
    MapVehicles vehicles;
    QLabel* invitation; ///< over the map, as long as it follows nobody
    CPngButton* enlargeButton;
    CPngButton* trackButton;
    CPngButton* closeButton;
    VideoRequest vehicle;
    bool isPlaced = false; ///< the map has gone to it
    bool hasTrack = false;
};

/// The four maps of the live page that each follow a vehicle. They are made when they are first shown.
class CMapTrackDlg : public GridOf<CMapTrackPreview>
{
    Q_OBJECT

public:
    explicit CMapTrackDlg(CDunmarrowApp& app);

    /// The vehicle looks again as it does without an alarm.
    void EndAlarm(const DeviceId& vehicle);

protected:
    void showEvent(QShowEvent* event) override;

private:
    void DropMissingVehicles();

    CDunmarrowApp& app;
    MAP_SERVER_INFO area; ///< with which the maps begin
};
