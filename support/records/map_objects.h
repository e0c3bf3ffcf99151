#pragma once

#include <vector>

#include <QString>

/// A point of a fence or route line: true position in signed degrees, and the offset to street maps of China.
struct GIS_LINE_NODE
{
    double lng = 0;
    double lat = 0;
    double lngOffset = 0;
    double latOffset = 0;
    double length = 0; ///< metres from the first point along a line drawn on the map
};

enum class EnclosureKind
{
    Circle = 0,    ///< one point, the centre
    Rectangle = 1, ///< two opposite corners
    Polygon = 2
};

/// A fence.
struct GIS_ENCLOSURE
{
    int id = 0;
    bool shown = false;
    EnclosureKind kind = EnclosureKind::Circle;
    int radius = 0; ///< metres, of a circle
    std::vector<GIS_LINE_NODE> points;
};

/// A route that vehicles should keep to.
struct GIS_PRELINE
{
    int id = 0;
    bool shown = false;
    bool labels = false; ///< shows the length at each point
    std::vector<GIS_LINE_NODE> points;
};

/// A petrol station as the map shows it.
struct GIS_FIXED_POINT
{
    QString SpecialityName;
    QString Identifier; ///< the station's code
    QString AreaName;
    double lng = 0;
    double lat = 0;
    double lngOffset = 0;
    double latOffset = 0;
    int SetState = 0;
    int SpecialityID = 0;
    double radius = 0; ///< metres
    QString LockCard;
    QString UnLockCard;
    int FixedType = 0; ///< only 0 is in use and drawn
    int MapLevel = 14; ///< drawn from this level up
};
