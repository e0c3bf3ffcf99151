#pragma once

#include <chrono>
#include <map>
#include <vector>

#include <QHash>
#include <QRectF>
#include <QStringList>

#include "demo/export.h"

namespace demo {

class Values;

/// Where a camera looks in its scene, which is larger than the picture: the middle in the scene's units, and
/// how many times nearer than at home.
struct View
{
    double x = 320;
    double y = 180;
    double zoom = 1;
    bool operator==(const View&) const = default;

    /// The part of the scene that fills the picture.
    QRectF part() const { return {x - 320 / zoom, y - 180 / zoom, 640 / zoom, 360 / zoom}; }
};

/// How a camera moves from a moment on, until it is told something else.
struct Motion
{
    using Clock = std::chrono::steady_clock;

    View from = {};
    Clock::time_point since = {};
    double right = 0;             ///< scene units a second
    double down = 0;              ///< likewise
    double closer = 0;            ///< the zoom's natural logarithm a second
    bool scans = false;           ///< turns back at the ends
    std::vector<View> stops = {}; ///< else: goes there, one after the other
    bool repeats = false;         ///< and begins anew after the last

    View at(Clock::time_point moment) const;
    /// It goes on until it is stopped.
    bool isEndless() const { return right != 0 || down != 0 || closer != 0 || repeats; }
};

/// The cameras that can be moved. They obey the commands of clients, and those alone stop them.
class Domes
{
public:
    /// Carries out ControlPTZ, SetPresetPTZ or DelPresetPTZ for a camera, by the id of its first stream.
    void command(const QByteArray& command, const QString& camera, const Values& values);

    Motion motionOf(const QString& camera) const { return cameras.value(camera).motion; }
    /// Those that go on moving until they are stopped.
    QStringList moving() const;
    /// Counts the commands carried out.
    int changes() const { return changeCount; }

private:
    struct Dome
    {
        Motion motion;
        std::map<int, View> presets = {{1, {}}, {2, {120, 200, 1.6}}, {3, {620, 190, 1.6}}};
    };
    void control(Dome& dome, const QString& word, int speed, int parameter);

    QHash<QString, Dome> cameras;
    int changeCount = 0;
};

} // namespace demo
