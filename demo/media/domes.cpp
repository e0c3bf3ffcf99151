/*
 * Works out where movable cameras look, without any timer. A command stores a Motion, which is a
 * starting view, a start time and speeds or stops, and Motion::at() computes the view for whatever
 * moment is asked. Each new motion starts from the view that the old one has reached by then, so
 * the picture does not jump.
 */
#include "demo/media/domes.h"

#include <cmath>

#include "demo/media/scenes.h"
#include "demo/wire/message.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

constexpr double nearest = 6;

/// Cameras stop where their scene ends.
View within(View view)
{
    // The zoom comes first, because it decides how large the part is and so how far its middle may
    // go.
    view.zoom = std::clamp(view.zoom, 1.0, nearest);
    const QRectF part = view.part();
    view.x = std::clamp(view.x, sceneArea.left() + part.width() / 2, sceneArea.right() - part.width() / 2);
    view.y = std::clamp(view.y, sceneArea.top() + part.height() / 2, sceneArea.bottom() - part.height() / 2);
    return view;
}

View between(const View& from, const View& to, double share)
{
    // Returns the goal itself, free of rounding, since Look::isPlain() compares the view with home
    // exactly.
    if (share >= 1)
        return to;
    const auto mix = [share](double a, double b) { return a + (b - a) * share; };
    return {mix(from.x, to.x), mix(from.y, to.y), mix(from.zoom, to.zoom)};
}

} // namespace

View Motion::at(Clock::time_point moment) const
{
    const double seconds = std::max(0.0, std::chrono::duration<double>(moment - since).count());
    if (!stops.empty()) {
        constexpr double way = 1, rest = 4;
        // Each stop takes five seconds, one to get there and four to rest. After 5.5 seconds one
        // stop has passed and the share is 0.5, halfway from the first to the second; after 7
        // seconds the share is 2, which between() takes as arrived.
        const auto passed = size_t(seconds / (way + rest));
        if (!repeats && passed > 0)
            return stops.back();
        const View& next = stops[passed % stops.size()];
        const View& last = passed == 0 ? from : stops[(passed - 1) % stops.size()];
        return between(last, next, (seconds - double(passed) * (way + rest)) / way);
    }
    // Speeds are constant in the scene, but the zoom grows by a factor: at 0.95 it takes ln 6 /
    // 0.95, about 1.9 seconds, from 1 to 6.
    View view{from.x + right * seconds, from.y + down * seconds, from.zoom * std::exp(closer * seconds)};
    if (scans) {
        const double half = from.part().width() / 2;
        const double left = sceneArea.left() + half;
        const double width = sceneArea.width() - 2 * half;
        // The way runs over twice the free width and its second half is folded back: 1.25 widths
        // from the left end means 0.75, on the way back.
        const double way = std::fmod(from.x - left + right * seconds, 2 * width);
        view.x = left + (way < width ? way : 2 * width - way);
    }
    return within(view);
}

void Domes::command(const QByteArray& command, const QString& camera, const Values& values)
{
    Dome& dome = cameras[camera];
    if (command == "SetPresetPTZ")
        dome.presets[values.number("presetIndex")] = dome.motion.at(Motion::Clock::now());
    else if (command == "DelPresetPTZ")
        dome.presets.erase(values.number("presetIndex"));
    else
        control(dome, values["cmd"], values.number("speed"), values.number("param"));
    // Grows even if control() left the motion as it was, so a change of this number need not mean
    // a new view.
    ++changeCount;
}

void Domes::control(Dome& dome, const QString& word, int speed, int parameter)
{
    // By the letters of the word: tilt up or down, pan left or right.
    static const QStringList directions = {u"TU"_s,   u"TD"_s,   u"PL"_s,   u"PR"_s,
                                           u"TUPL"_s, u"TUPR"_s, u"TDPL"_s, u"TDPR"_s};
    const auto now = Motion::Clock::now();
    const View here = dome.motion.at(now);
    // Divided by the zoom, so that the picture passes at the same pace however near the camera is.
    // Speed 50 gives 220 units a second at zoom 1 and 110 at zoom 2.
    const double turn = (20 + 4 * std::clamp(speed, 0, 100)) / here.zoom;
    const double nearing = 0.2 + 0.015 * std::clamp(speed, 0, 100);
    Motion motion{here, now};
    if (directions.contains(word)) {
        // Differences of two truths, each 1 or 0: TDPL gives -turn to the right and +turn down.
        motion.right = turn * (word.contains(u"PR") - word.contains(u"PL"));
        motion.down = turn * (word.contains(u"TD") - word.contains(u"TU"));
    } else if (word == u"ZIN" || word == u"ZOUT") {
        motion.closer = word == u"ZIN" ? nearing : -nearing;
    } else if (word == u"AUTO_START") {
        motion.right = turn / 3;
        motion.scans = true;
    } else if (word == u"GOTO_PRESET") {
        const auto preset = dome.presets.find(parameter);
        // An unknown preset changes nothing: the camera goes on with its present motion.
        if (preset == dome.presets.end())
            return;
        motion.stops = {preset->second};
    } else if (word == u"CRUISE_START") {
        for (const auto& [number, preset] : dome.presets)
            motion.stops.push_back(preset);
        // Without presets there is nowhere to go, and the camera stands where it is. The same
        // motion without speeds serves the words that end in STOP.
        motion.repeats = !motion.stops.empty();
    } else if (!word.endsWith(u"STOP")) {
        return; // iris, focus and lamps: nothing to be seen
    }
    dome.motion = std::move(motion);
}

QStringList Domes::moving() const
{
    QStringList result;
    for (auto dome = cameras.begin(); dome != cameras.end(); ++dome) {
        // Goes by the motion, not the view: a camera that has reached the end of its scene still
        // counts until it is told to stop.
        if (dome->motion.isEndless())
            result += dome.key();
    }
    return result;
}

} // namespace demo
