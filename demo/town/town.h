#pragma once

#include <vector>

#include <QHash>
#include <QPolygonF>
#include <QString>

#include "demo/export.h"

namespace demo {

/// Positions are metres east and north of the town's centre, in the spherical Mercator plane that all web
/// maps share: straight lines stay straight, and far away only the scale is not true any more.
namespace Plane {
DEMO_EXPORT QPointF fromDegrees(double lng, double lat);
DEMO_EXPORT QPointF toDegrees(QPointF position);
/// The projection's own metres, and how many of them are one metre here.
QPointF fromMercator(QPointF mercator);
DEMO_EXPORT QPointF toMercator(QPointF position);
extern const double mercatorMetres;
} // namespace Plane

/// From true degrees to those of Chinese street maps.
constexpr QPointF streetMapOffset(0.0052, -0.0027);

enum class RoadKind
{
    Motorway,
    Trunk,
    Main,
    Secondary,
    Street,
    Lane ///< drawn, but nobody drives there
};

struct Road
{
    RoadKind kind = RoadKind::Street;
    QString name;
    QString number; ///< on its shields: "S108"
    std::vector<int> nodes;
    QPolygonF line;
};

enum class GroundKind
{
    Town,
    Industry,
    Park,
    School, ///< and hospitals
    Water
};

struct Ground
{
    GroundKind kind = GroundKind::Town;
    QString name;
    QPolygonF shape;
};

enum class PlaceKind
{
    City, ///< another one, far away
    Town,
    Village,
    PetrolStation,
    School,
    Hospital,
    Park,
    Parking,
    Depot,
    Station,
    Market,
    Office
};

struct Place
{
    PlaceKind kind = PlaceKind::Office;
    QString name;
    QPointF position;
    int node = 0; ///< of the road before its door
};

/// An invented town with its villages and country roads, and the cities around it.
struct DEMO_EXPORT Town
{
    std::vector<QPointF> nodes; ///< crossings and bends of the roads on which vehicles drive
    std::vector<Road> roads;
    std::vector<Road> farRoads;  ///< between other cities; nobody of the fleet drives there
    std::vector<Ground> grounds; ///< in the order of painting
    std::vector<Place> places;
    std::vector<QPolygonF> railways;
    QPolygonF river;
    static constexpr double riverWidth = 170;

    /// Made once, always the same.
    static const Town& instance();

    /// Town or village, road and house number; empty far from every road.
    QString address(QPointF position) const;

    // For building it. Roads that share a point are joined there.
    void addRoad(RoadKind kind, const QString& name, const QPolygonF& line, const QString& number = {});

private:
    int node(QPointF position);
    void findDoors();

    QHash<QPoint, int> nodeAt;                      ///< by whole metres
    QMultiHash<QPoint, std::pair<int, int>> nearby; ///< pieces of named roads by squares
};

/// The streets between the ring roads.
void buildTown(Town& town);
/// Villages, the roads between them, railway and motorway, and the cities far away.
void buildCountry(Town& town);

/// A smooth line through points, with one every few metres.
QPolygonF curve(const QPolygonF& points, double step);
/// From the plan of straight avenues, in metres east and north of the centre, to where they really run.
DEMO_EXPORT QPointF bent(double east, double north);

} // namespace demo
