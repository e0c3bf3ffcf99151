#pragma once

#include <stop_token>

#include <QTimer>

#include "mappage/car_pins.h"
#include "mappage/track_line.h"
#include "support/base/background.h"
#include "support/geometry/rect.h"

/// Plays the recorded track of one vehicle: takes in its frames, and lets the vehicle go along it. Times are
/// microseconds since 1970.
class TrackPlayer : public QObject
{
    Q_OBJECT

public:
    TrackPlayer();
    ~TrackPlayer() override { leaving.request_stop(); }

    /// Begins anew for a vehicle.
    void Open(const GIS_CAR_PIN& car);
    void Close();
    /// Frames count from 500 on. An empty one ends the track: until then the vehicle waits at the last
    /// position for more. Without a vehicle they are dropped.
    void Input(QByteArrayView frame);

    void Play();
    void Stop();
    /// See GisSetTrackLinePlayMode.
    void SetMode(int newMode);
    int GetMode() const { return mode; }
    /// See GisSetCurTrackLinePlayedTime.
    bool Seek(qint64 wanted) { return go({wanted}); }
    /// See GisFollowTrackLine.
    bool Follow(qint64 moment);
    qint64 GetTime() const { return time; }

    const TrackLine& GetLine() const { return line; }
    /// All places of it, in signed degrees.
    const RectB& GetArea() const { return area; }
    /// A stopped track is shown whole, else as far as the vehicle has come.
    bool ShowsAll() const { return mode == Stopped; }
    qint64 ShownUntil() const { return ShowsAll() ? std::numeric_limits<qint64>::max() : time; }
    /// The vehicle, where it was at that time.
    const CarPin& GetVehicle() const { return vehicle; }
    /// It is on its way, or waits there.
    bool ShowsVehicle() const { return playing && !line.positions.empty(); }

signals:
    /// Something is to be drawn anew.
    void changed();
    /// More of the track has come.
    void arrived(bool first);
    /// The vehicle has moved from a place in signed degrees: by itself, or because the operator wanted it.
    void moved(const PointD& from, bool wanted);
    void ended();

private:
    enum Mode
    {
        Normal = 1,
        Stopped = 2
    };

    struct Goal
    {
        qint64 time;
        bool mayEnd = true;   ///< else the vehicle waits at the last position
        bool isWanted = true; ///< by the operator: the map goes there, too
    };
    bool go(Goal goal);
    bool takes(const PuGpsInfo_t& position);
    void takeArrived();
    void runTimer();
    void step();
    void end();
    void show(const PuGpsInfo_t& position, bool wanted);
    void findAddress();

    bool open = false;
    CarPin vehicle;
    TrackLine line;
    RectB area;
    bool complete = false;                 ///< nothing more comes
    std::optional<Goal> awaited;           ///< where to go once that much has come
    qint64 followed = 0;                   ///< the last moment of what the vehicle follows
    std::map<qint64, PuGpsInfo_t> waiting; ///< positions that have come, but don't count yet
    PuGpsInfo_t last;                      ///< that has come
    DriftFilter drift{true};

    qint64 time = 0;
    int mode = Stopped;
    bool playing = false;
    QTimer timer;
    BackgroundRequest lookup; ///< of the address
    std::stop_source leaving; ///< the vehicle: nobody waits for its address any more
};
