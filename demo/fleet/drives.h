#pragma once

#include <array>
#include <map>

#include <QCache>
#include <QDateTime>
#include <QRandomGenerator>

#include "demo/fleet/fleet.h"
#include "demo/fleet/routes.h"

namespace demo {

/// Where a vehicle is at a moment, and what it does there.
struct Whereabouts
{
    QPointF place;      ///< signed degrees
    double speed = 0;   ///< km/h
    double heading = 0; ///< degrees clockwise from north
    double mileage = 0; ///< metres
    bool engine = false;
    bool isSpeeding = false;
    bool parksTooLong = false; ///< in a lay-by, for more than a quarter of an hour
    bool hasFix = true;
};

/// Where every vehicle is at any second, past or to come: each has a week of its own, which it drives again
/// and again. Most are on their way day and night, some rest until the morning. Those with locks bring fuel
/// to petrol stations, and have two lay-bys where they like to stand.
class Drives
{
public:
    Drives(const Fleet& fleet, quint32 seed);

    /// At a second since 1970.
    Whereabouts at(int vehicle, qint64 second);

    /// Times at which something began that the platform has an alarm for.
    struct Event
    {
        qint64 start;
        qint64 end;
        bool isSpeeding; ///< else it parks too long
    };
    std::vector<Event> events(int vehicle, qint64 from, qint64 to);

    /// For a platform on which nothing moves by itself: every vehicle somewhere on the roads, half way on a
    /// drive or parked, whatever the time is.
    void spread(Fleet& fleet);

private:
    enum class Doing : quint8
    {
        Driving,
        Speeding,
        Standing,
        StandingInLayBy
    };
    struct Knot
    {
        float time;   ///< seconds since the day began
        float speed;  ///< m/s; it changes evenly until the next knot
        float metres; ///< since the day began
        float x, y;   ///< in the town's plane
        float heading;
        Doing doing; ///< from here to the next knot
    };
    using Day = std::vector<Knot>; ///< the last knot ends it
    struct Moment
    {
        qint64 dayStart;
        qint64 date; ///< days since 1970
        int day() const { return int(date % weekDays); }
    };
    static constexpr int weekDays = 7;

    Moment moment(int vehicle, qint64 second) const;
    int placeAtMidnight(int vehicle, int day) const;
    const Day& day(int vehicle, int number);
    /// The knot after a time.
    static Day::const_iterator endOfPiece(const Day& knots, float time);
    /// The knots of some minutes, among them those before and after a time.
    const Day& minutes(int vehicle, int number, float time);
    Day plan(int vehicle, int number);
    void drive(Day& day, int from, int to, QRandomGenerator& random);
    void stand(Day& day, double until, Doing doing);
    /// Metres on the odometer as a day begins.
    double odometer(int vehicle, qint64 date);

    const Fleet& fleet;
    quint32 seed;
    const Town& town = Town::instance();
    Routes routes;
    std::vector<int> destinations;
    std::vector<int> stations;
    QCache<int, Day> days{256 << 20}; ///< by vehicle and day, limited in bytes

    /// The whole fleet is asked for every second: whole days of it would take too much room.
    struct Minutes
    {
        int day = -1;
        Day knots = {};
    };
    std::vector<Minutes> lately;                        ///< by vehicle
    std::map<int, std::array<double, weekDays>> metres; ///< of each vehicle's days; 0 when not known yet
    const qint64 began = QDateTime::currentSecsSinceEpoch();
};

} // namespace demo
