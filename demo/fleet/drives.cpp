#include "demo/fleet/drives.h"

#include <algorithm>
#include <cmath>

namespace demo {

namespace {

constexpr int daySeconds = 86400;
constexpr qint64 firstDay = 19'719;     ///< since 1970: when the fleet was new
constexpr double usualMetres = 600'000; ///< a day
constexpr int longestWay = 5400;        ///< seconds from anywhere to anywhere, with time to spare
constexpr double longestParking = 900;
constexpr double speedUp = 1.1, slowDown = 1.6; ///< m/s²

double distance(QPointF a, QPointF b)
{
    return std::hypot(a.x() - b.x(), a.y() - b.y());
}

double headingOf(QPointF way)
{
    return std::fmod(std::atan2(way.x(), way.y()) * 180 / M_PI + 360, 360);
}

/// Some vehicles rest until the morning.
bool restsAtNight(int vehicle)
{
    return vehicle % 4 == 2;
}

std::vector<int> doorsOf(const Town& town, bool onlyPetrolStations)
{
    std::vector<int> doors;
    for (const Place& place : town.places) {
        if (onlyPetrolStations ? place.kind == PlaceKind::PetrolStation : place.kind != PlaceKind::City)
            doors.push_back(place.node);
    }
    return doors;
}

int anyOf(const std::vector<int>& nodes, QRandomGenerator& random)
{
    return nodes[size_t(random.bounded(int(nodes.size())))];
}

} // namespace

Drives::Drives(const Fleet& fleet, quint32 seed)
    : fleet(fleet),
      seed(seed),
      destinations(doorsOf(town, false)),
      stations(doorsOf(town, true)),
      lately(fleet.devices().size())
{
}

Drives::Moment Drives::moment(int vehicle, qint64 second) const
{
    // The platform's midnight for those who rest; the others change days at any hour, not all at once.
    const qint64 shift = 8 * 3600 + (restsAtNight(vehicle) ? 0 : vehicle * qint64(34567) % daySeconds);
    const qint64 number = (second + shift) / daySeconds;
    return {number * daySeconds - shift, number};
}

Whereabouts Drives::at(int vehicle, qint64 second)
{
    const Moment when = moment(vehicle, second);
    const auto time = float(second - when.dayStart);
    const Day& knots = minutes(vehicle, when.day(), time);
    const auto next = endOfPiece(knots, time);
    const Knot& from = *(next - 1);
    const Knot& to = *next;

    const double since = time - from.time;
    const double faster = (to.speed - from.speed) / std::max(0.001, double(to.time) - from.time);
    const double metres = from.speed * since + faster * since * since / 2;
    const double part = to.metres > from.metres ? metres / (to.metres - from.metres) : 0;

    Whereabouts there;
    there.place = Plane::toDegrees({from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part});
    there.speed = (from.speed + faster * since) * 3.6;
    there.heading = from.heading;
    there.mileage = odometer(vehicle, when.date) + from.metres + metres;
    const bool drives = from.doing == Doing::Driving || from.doing == Doing::Speeding;
    // The engine runs on for a moment, and some drivers forget it.
    there.engine = drives || since < 20 || vehicle % 9 == 0;
    there.isSpeeding = from.doing == Doing::Speeding;
    there.parksTooLong = from.doing == Doing::StandingInLayBy && since > longestParking;
    return there;
}

std::vector<Drives::Event> Drives::events(int vehicle, qint64 from, qint64 to)
{
    std::vector<Event> found;
    for (Moment when = moment(vehicle, from); when.dayStart < to;
         when = moment(vehicle, when.dayStart + daySeconds)) {
        const Day& knots = day(vehicle, when.day());
        for (size_t i = 0; i + 1 < knots.size(); ++i) {
            const bool isSpeeding = knots[i].doing == Doing::Speeding;
            const bool begins = isSpeeding ? i == 0 || knots[i - 1].doing != Doing::Speeding
                                           : knots[i].doing == Doing::StandingInLayBy;
            if (!begins)
                continue;
            size_t end = i + 1;
            while (isSpeeding && knots[end].doing == Doing::Speeding)
                ++end;
            // Told at the first whole second at which it is so.
            const Event event{when.dayStart + qint64(std::ceil(knots[i].time)) +
                                  (isSpeeding ? 0 : qint64(longestParking) + 1),
                              when.dayStart + qint64(std::ceil(knots[end].time)), isSpeeding};
            if (event.start >= from && event.start < to && event.end > event.start)
                found.push_back(event);
        }
    }
    return found;
}

int Drives::placeAtMidnight(int vehicle, int day) const
{
    QRandomGenerator random(seed * 7919 + quint32(vehicle * weekDays + day % weekDays));
    return anyOf(destinations, random);
}

const Drives::Day& Drives::day(int vehicle, int number)
{
    const int key = vehicle * weekDays + number;
    if (const Day* known = days.object(key))
        return *known;
    auto* made = new Day(plan(vehicle, number));
    made->shrink_to_fit();
    days.insert(key, made, int(made->size() * sizeof(Knot)));
    return *made;
}

Drives::Day::const_iterator Drives::endOfPiece(const Day& knots, float time)
{
    return std::upper_bound(knots.begin(), knots.end() - 1, time,
                            [](float t, const Knot& knot) { return t < knot.time; });
}

const Drives::Day& Drives::minutes(int vehicle, int number, float time)
{
    constexpr float length = 600;
    auto& [day, knots] = lately[size_t(vehicle)];
    if (day != number || time < knots.front().time || time >= knots.back().time) {
        const Day& all = this->day(vehicle, number);
        day = number;
        knots.assign(endOfPiece(all, time) - 1, endOfPiece(all, time + length) + 1);
    }
    return knots;
}

/// Counted from the day on which the platform began: to know the present, no other day has to be planned.
double Drives::odometer(int vehicle, qint64 date)
{
    std::array<double, weekDays>& known = metres[vehicle];
    const auto metresOn = [&](qint64 other) {
        const int number = int(other % weekDays);
        double& length = known[size_t(number)];
        if (length == 0)
            length = double(day(vehicle, number).back().metres);
        return length;
    };
    const qint64 first = moment(vehicle, began).date;
    double shown = double(qint64(vehicle) * 1234567 % 90'000'000) + double(first - firstDay) * usualMetres;
    for (qint64 i = first; i < date; ++i)
        shown += metresOn(i);
    for (qint64 i = date; i < first; ++i)
        shown -= metresOn(i);
    return shown;
}

Drives::Day Drives::plan(int vehicle, int number)
{
    QRandomGenerator random(seed + quint32(vehicle * weekDays + number) * 2654435761u);
    const bool isTanker = fleet.devices()[size_t(vehicle)].hasLocks;
    QRandomGenerator habits(seed + quint32(vehicle) * 40503);
    const int nodes = int(town.nodes.size());
    const int layBys[] = {habits.bounded(nodes), habits.bounded(nodes)};

    int here = placeAtMidnight(vehicle, number);
    const int last = placeAtMidnight(vehicle, number + 1);
    const QPointF start = town.nodes[size_t(here)];
    Day day;
    day.reserve(5000); // hardly any has more
    day.push_back({0, 0, 0, float(start.x()), float(start.y()), float(number * 50), Doing::Standing});
    if (restsAtNight(vehicle))
        stand(day, 5.5 * 3600 + random.bounded(3600), Doing::Standing);
    const double home = restsAtNight(vehicle) ? 20 * 3600 : daySeconds - longestWay;

    for (int tours = 1; double(day.back().time) < home; ++tours) {
        const bool rests = isTanker && tours % 4 == 0;
        const int there = rests ? layBys[tours / 4 % 2] : anyOf(isTanker ? stations : destinations, random);
        if (there == here)
            continue;
        drive(day, here, there, random);
        here = there;
        const int pause = rests            ? 1200 + random.bounded(1200)
                          : tours % 9 == 0 ? 2700 + random.bounded(2700)
                                           : 60 + random.bounded(500);
        stand(day, std::min<double>(day.back().time + pause, daySeconds - longestWay / 2),
              rests ? Doing::StandingInLayBy : Doing::Standing);
    }
    if (here != last)
        drive(day, here, last, random);
    stand(day, daySeconds, Doing::Standing);
    return day;
}

void Drives::stand(Day& day, double until, Doing doing)
{
    if (until <= double(day.back().time))
        return;
    day.back().doing = doing;
    Knot end = day.back();
    end.time = float(until);
    day.push_back(end);
}

/// As fast as the roads allow, gently away and gently to a stop.
void Drives::drive(Day& day, int from, int to, QRandomGenerator& random)
{
    QPolygonF line{town.nodes[size_t(from)]};
    std::vector<double> limits; // m/s, of the piece to the next point
    for (int node = from; node != to;) {
        const int next = routes.next(node, to);
        const QPointF a = town.nodes[size_t(node)], b = town.nodes[size_t(next)];
        const double length = distance(a, b);
        const double limit = routes.speedLimit(node, next) / 3.6 * (0.82 + random.generateDouble() * 0.16);
        // Room to start and to stop in.
        constexpr double room = 60;
        for (const double at : {room, length - room}) {
            if (length > 2 * room && (at == room ? node == from : next == to)) {
                line.append(a + (b - a) * (at / length));
                limits.push_back(limit);
            }
        }
        if (length > 0) {
            line.append(b);
            limits.push_back(limit);
        }
        node = next;
    }
    if (limits.size() == 1) {
        line.insert(1, (line[0] + line[1]) / 2);
        limits.push_back(limits[0]);
    }

    const size_t pieces = limits.size();
    size_t hurryFrom = pieces, hurryTo = pieces;
    if (pieces > 12 && random.bounded(7) == 0) {
        hurryFrom = pieces / 4 + size_t(random.bounded(int(pieces / 4)));
        hurryTo = hurryFrom + std::max<size_t>(2, pieces / 6);
        for (size_t i = hurryFrom; i < hurryTo; ++i)
            limits[i] *= 1.5;
    }

    std::vector<double> lengths(pieces), speeds(pieces + 1, 0);
    for (size_t i = 0; i < pieces; ++i)
        lengths[i] = distance(line[qsizetype(i)], line[qsizetype(i) + 1]);
    for (size_t i = 1; i < pieces; ++i)
        speeds[i] = std::min({limits[i - 1], limits[i],
                              std::sqrt(speeds[i - 1] * speeds[i - 1] + 2 * speedUp * lengths[i - 1])});
    for (size_t i = pieces; i-- > 1;)
        speeds[i] = std::min(speeds[i], std::sqrt(speeds[i + 1] * speeds[i + 1] + 2 * slowDown * lengths[i]));

    for (size_t i = 0; i < pieces; ++i) {
        const QPointF a = line[qsizetype(i)], b = line[qsizetype(i) + 1];
        Knot& start = day.back();
        start.speed = float(speeds[i]);
        start.heading = float(headingOf(b - a));
        start.doing = i >= hurryFrom && i < hurryTo ? Doing::Speeding : Doing::Driving;
        Knot end = start;
        end.time += float(2 * lengths[i] / (speeds[i] + speeds[i + 1]));
        end.speed = float(speeds[i + 1]);
        end.metres += float(lengths[i]);
        end.x = float(b.x());
        end.y = float(b.y());
        end.doing = Doing::Standing;
        day.push_back(end);
    }
}

void Drives::spread(Fleet& fleet)
{
    QRandomGenerator random(seed);
    for (int i = 0; i < fleet.vehicleCount(); ++i) {
        DeviceState& state = fleet.state(i);
        const int destination = anyOf(destinations, random);
        const int node = random.bounded(int(town.nodes.size()));
        const int next = routes.next(node, destination);
        state.engine = i % 4 != 3;
        if (state.engine)
            state.speed = routes.speedLimit(node, next) * (0.75 + random.generateDouble() * 0.3);
        state.heading = headingOf(town.nodes[size_t(next)] - town.nodes[size_t(node)]);
        const QPointF place = Plane::toDegrees(town.nodes[size_t(node)]);
        state.lng = place.x();
        state.lat = place.y();
    }
}

} // namespace demo
