#pragma once

#include <deque>
#include <functional>
#include <map>
#include <span>
#include <unordered_map>

#include <QPixmap>
#include <QTimer>

#include "mapengine/map/core/geo_map.h"
#include "mapengine/render/point_picture.h"
#include "mappage/name_plate.h"
#include "support/records/device_id.h"

/// What a map shows of a vehicle.
struct PinLook
{
    PointD place;    ///< in map coordinates
    qint64 time = 0; ///< of this place, for who asks for GetDrawnTime
    uint32_t icon = 0;
    int urgency = 0; ///< the more urgent ones lie above
    QString label;
    QRgb labelColor = NamePlate::vehicle;
    bool followed = false; ///< has a ring around it

    bool operator==(const PinLook&) const = default;
};

/// Thousands of vehicles and their plates in one picture, which moves with the map. When a vehicle moves,
/// only its spot is drawn anew, and soon, not at once: thousands may move in a moment. The picture reaches
/// beyond the window, so that most steps of a drag change nothing in it.
class PinLayer
{
public:
    explicit PinLayer(CGeoMap& map);

    /// Shows a vehicle, or shows it differently.
    void Set(const DeviceId& vehicle, const PinLook& look) { change(vehicle, look); }
    void Remove(const DeviceId& vehicle)
    {
        if (pins.contains(vehicle))
            change(vehicle, {});
    }
    void Clear();

    /// Called when a vehicle is drawn as it was last set.
    std::function<void(const DeviceId& vehicle)> drawn = [](const DeviceId&) {};
    /// That of the place where a vehicle is drawn by now.
    std::optional<qint64> GetDrawnTime(const DeviceId& vehicle) const;

    /// Draws the pins onto the map's picture.
    void Paint(QPainter& painter);
    /// The vehicles in a square around a pixel, the nearest first.
    std::vector<DeviceId> Near(const QPointF& pixel, double halfSide) const;

private:
    struct Pin
    {
        DeviceId vehicle;
        std::optional<PinLook> wanted; ///< none when it is to go
        bool changed = false;          ///< and waits to be drawn
        std::optional<PinLook> look;   ///< as drawn
        QPoint at;                     ///< as drawn, seen from the pixel of the map's origin
        NamePlate plate; ///< made when it is first seen, and kept: 5,000 take a quarter of a second
        QRect extent;    ///< what it covers, seen from there, too; empty until it is asked for
    };

    void change(const DeviceId& vehicle, const std::optional<PinLook>& look);
    void showChanges();
    QRegion drawChanges();
    QRect apply(Pin& pin, QPainter& painter);
    bool looksAsWanted(const Pin& pin) const;
    void takeOver(Pin& pin);
    bool lacksPlate(const Pin& pin) const;
    void makePlate(Pin& pin);
    QPoint pixelOf(const PinLook& look) const;
    bool isNear(const Pin& pin) const;
    void followMap();
    void drawAll();
    QPoint corner() const;
    void draw(QPainter& painter, const QRect& area);
    void draw(QPainter& painter, std::span<Pin* const> shown);

    std::vector<Pin*> pinsAround(const QRect& area) const;
    const QRect& extent(Pin& pin);
    QPoint iconCorner(const Pin& pin);
    const PointPicture& icon(uint32_t id);

    CGeoMap& map;
    std::unordered_map<DeviceId, Pin> pins;
    std::deque<DeviceId> changes;
    /// Of how many changes the plates are made, while so many wait that all are to be drawn at once.
    std::optional<size_t> plated;
    QTimer changeTimer;

    // What is drawn. Positions are counted from the pixel of the map's origin: moving the map changes none.
    QPixmap picture;
    MapPlace place;                                         ///< of the map
    QPoint origin;                                          ///< in the picture
    std::map<std::pair<int, int>, std::vector<Pin*>> cells; ///< the pins by squares
    std::unordered_map<uint32_t, PointPicture> icons;
    double zoom = 0; ///< at which icons and plates are drawn
};
