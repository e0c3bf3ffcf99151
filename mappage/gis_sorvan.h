#pragma once

#include <QTimer>

#include "mappage/car_pins.h"
#include "mappage/following.h"
#include "mappage/geo_sorvan.h"
#include "mappage/map_objects.h"
#include "mappage/map_overlay.h"
#include "mappage/map_popup.h"
#include "mappage/pin_layer.h"
#include "mappage/track_drawing.h"
#include "mappage/track_player.h"

class AlarmPulse;

/// A page's map with all that is on it. From below: fixed points, the track, route lines, found places,
/// fences, vehicles with their plates, and what blinks.
class CGisSorvan : public CGeoSorvan
{
    Q_OBJECT

public:
    explicit CGisSorvan(QWidget* parent);
    ~CGisSorvan() override;

    // Vehicles; tamsel.h says what each of these does.
    void AddCar(const GIS_CAR_PIN& car, bool driftFilter, bool updateExisting);
    void SetCarState(const DeviceId& vehicle, int state, const QString& alarmText);
    bool SetCarVisible(const DeviceId& vehicle, bool visible);
    /// Those shown around a pixel of the map, the nearest first.
    std::vector<DeviceId> GetCarsAt(const QPointF& pixel) const;
    void HideCars();
    void ClearCars();
    void ShowCar(const DeviceId& vehicle, FollowMode follow, int level);
    void ShowCarWhenIdle(const DeviceId& vehicle, int level);
    /// The operator asked for a place.
    void ShowPlace(const PointD& place, int level, int marks);
    void EnableTrack(const DeviceId& vehicle);
    void DisableTrack(DeviceId vehicle);
    /// The operator chose a level.
    void ZoomTo(int level);
    /// The map's coordinate system has changed.
    void PlaceCars();

    /// A recorded track. The map shows one track at a time, this one or that of a vehicle on its way.
    TrackPlayer player;
    void OpenTrack(const GIS_CAR_PIN& vehicle);
    void SetTrackColors(const GIS_TRACK_SEGMENT& colors);

    /// Places found by their names, marked with letters.
    std::vector<PlaceResult> places;
    MapObjects::Limits limits;

    /// The operator is in the middle of a fence or a distance, or reads about something.
    bool IsInUse() const;

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
    void OnDrawToolDone(PageToolType tool, const std::vector<PointD>& corners) override;
    void OnLayerOpen(CGeoLayer& layer, const QString& error) override;
    std::unique_ptr<ILayerPass> DrawExternPass(CGeoRender& render) override;
    void OnDrawUserGraph(QPainter& painter) override;

    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    void carChanged(const CarPin& pin);
    void showPin(const DeviceId& id, const CarPin& pin, bool shown);
    void setPulse(const CarPin& pin, bool blinks);
    void askFor(const DeviceId& vehicle);
    void startFollowing(const DeviceId& vehicle);
    void stopFollowing();
    void follow(const PointD& before, const PointD& now);
    std::optional<QPointF> followedPixel() const;
    void keepFollowed();
    bool isIdle() const;

    void showPlayed();
    void followPlayed(const PointD& before, bool wanted);
    bool hasPopupRoom(const PointD& place) const;
    void showArrived(bool first);
    const std::pair<const qint64, TrackAlarm>* alarmAt(const QPoint& position) const;

    void findPopup();
    void showCarPopup(const DeviceId& id, const CarPin& pin);
    void hidePopup();

    CarPins cars;
    PinLayer pins{*this};
    struct Pulse
    {
        unsigned id;
        AlarmPulse* animation; ///< the map owns it
    };
    std::map<DeviceId, Pulse> pulses;
    unsigned lastPulse = 2000; ///< the position mark has a smaller id
    Following following;

    LengthPlates lengths;
    TrackLine track; ///< of a vehicle on its way
    TrackDrawing trackDrawing;
    TrackDrawing playedDrawing;
    GIS_TRACK_SEGMENT trackColors;
    bool showsWholeTrack = false; ///< as it arrives, until the operator moves the map

    MapPopup popup{this};
    DeviceId popupCar; ///< its pin; empty when it tells about something else
    QTimer popupTimer;
    QPoint mouse;
};
