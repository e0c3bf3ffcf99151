#include "demo/central/tv_wall.h"

#include "demo/central/queries.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

const QString decoder = u"4499000200000000000000000001"_s;
const QString silentDecoder = u"4499000200000000000000000002"_s;
constexpr int ownMonitors = 4;

enum Code
{
    Done = 0,
    Failed = 1,
    NoRight = 4,
    Locked = 6
};

struct SplitMode
{
    int split;
    QStringView name;
};
constexpr SplitMode splitModes[] = {{1, u"单画面"}, {2, u"四画面"}, {3, u"九画面"}, {4, u"十六画面"}};

/// A mode is named by the number of its windows.
QString modeId(int split)
{
    return QString::number(split * split);
}

/// 0 when there is no such mode.
int splitOf(const QString& mode)
{
    for (const SplitMode& known : splitModes) {
        if (modeId(known.split) == mode)
            return known.split;
    }
    return 0;
}

QByteArray attribute(const char* name, const QString& value)
{
    return QByteArray(" ") + name + "=\"" + XmlText::escaped(value) + '"';
}
QByteArray attribute(const char* name, int value)
{
    return attribute(name, QString::number(value));
}

template <typename Kind>
Kind* findConfig(std::vector<Kind>& all, const QString& id)
{
    const auto found =
        std::find_if(all.begin(), all.end(), [&](const Kind& config) { return config.id == id; });
    return found == all.end() ? nullptr : &*found;
}
template <typename Kind>
const Kind* findConfig(const std::vector<Kind>& all, const QString& id)
{
    return findConfig(const_cast<std::vector<Kind>&>(all), id);
}

} // namespace

TvWall::TvWall(const Fleet& fleet) : fleet(fleet)
{
    for (int i = 1; i <= ownMonitors; ++i)
        monitors.push_back({decoder + u"500%1"_s.arg(i), u"电视墙 %1 屏"_s.arg(i)});
    monitors.push_back({silentDecoder + u"5001"_s, u"备用屏"_s});

    const QString domain = fleet.domains().front().id;
    const QString area = fleet.areas().front().id;
    walls.push_back({{newId(domain), u"值班室电视墙"_s, domain, area, 1}, {0, 1, 2, 3}});
    walls.push_back({{newId(domain), u"备用电视墙"_s, domain, area, 2}, {4}});

    QStringList cameras;
    for (const Device& device : fleet.devices()) {
        if (cameras.size() < 2 * ownMonitors && fleet.domainOf(device).type == 0)
            cameras << device.channels.front().GUID;
    }
    Tour tour{{newId(domain), u"车队巡视"_s, domain, area, 1}, true, {}};
    Group group{{newId(domain), u"全屏轮换"_s, domain, area, 1}, walls.front().id, {}};
    for (const QString& camera : cameras)
        tour.steps.push_back({5, camera});
    for (int step = 0; step < 2; ++step) {
        GroupStep& next = group.steps.emplace_back(GroupStep{newId(domain), 5, {}});
        for (int i = 0; i < ownMonitors; ++i)
            next.cameras.push_back({cameras.value((i + step) % cameras.size())});
    }
    tours.push_back(std::move(tour));
    groups.push_back(std::move(group));

    connect(&timer, &QTimer::timeout, this, &TvWall::goOn);
    timer.start(100ms);
}

QString TvWall::newId(const QString& domain)
{
    return domain.left(6) + u"09%1"_s.arg(++lastId, 10, 10, QLatin1Char('0'));
}

bool TvWall::neverAnswers(const QString& PUID) const
{
    return PUID == silentDecoder;
}

WallWindow TvWall::window(int monitor, int number) const
{
    if (monitor < 1 || monitor > int(monitors.size()))
        return {};
    const std::vector<WallWindow>& windows = monitors[size_t(monitor - 1)].windows;
    return number < 1 || number > int(windows.size()) ? WallWindow() : windows[size_t(number - 1)];
}

QStringList TvWall::tourCameras(const QString& TourID) const
{
    QStringList cameras;
    if (const Tour* tour = findConfig(tours, TourID)) {
        for (const TourStep& step : tour->steps)
            cameras << step.camera;
    }
    return cameras;
}

// --- What clients ask on their session ---

std::optional<Answer> TvWall::answer(const QByteArray& command, const Values& values, const Account& account)
{
    if (command == "QueryTWList")
        return list(walls, "TWList", "TW", "TVID", values);
    if (command == "QueryTourList")
        return list(tours, "TourList", "Tour", "TourID", values);
    if (command == "QueryGroupList")
        return list(groups, "GroupList", "Group", "GroupID", values);
    if (command == "QueryTWConfig")
        return wallConfig(values["TVID"]);
    if (command == "QueryTourConfig")
        return tourConfig(values["TourID"]);
    if (command == "QueryGroupConfig")
        return groupConfig(values["GroupID"]);
    if (command == "QueryGroupStepInfo")
        return groupStep(values["StepID"]);
    if (command == "TWQueryTourState")
        return runState(values["TourID"], findConfig(tours, values["TourID"]));
    if (command == "TWQueryGroupState")
        return runState(values["GroupID"], findConfig(groups, values["GroupID"]));
    if (command == "QueryWndModeInfoList") {
        XmlText modes;
        for (const SplitMode& mode : splitModes)
            modes.raw("<WndMode" + attribute("WndModeID", modeId(mode.split)) +
                      attribute("WndModeNo", mode.split) + attribute("WndModeName", mode.name.toString()) +
                      "/>");
        return XmlText().open("parameters").raw(modes.text()).close("parameters");
    }
    if (command == "QueryWndModeInfo") {
        const int split = splitOf(values["WndModeID"]);
        if (split == 0)
            return Answer::refusal(Failed);
        XmlText windows;
        for (int i = 0; i < split * split; ++i) {
            constexpr int screen = 10000;
            const int left = i % split, top = i / split;
            windows.open("Wnd")
                .element("Left", left * screen / split)
                .element("Top", top * screen / split)
                .element("Right", (left + 1) * screen / split)
                .element("Bottom", (top + 1) * screen / split)
                .close("Wnd");
        }
        return XmlText()
            .element("WndModeID", modeId(split))
            .element("WndCount", split * split)
            .open("WndList")
            .raw(windows.text())
            .close("WndList");
    }

    constexpr int guest = 3;
    const bool mayChange = account.level != guest;
    if (command == "TWPlay")
        return play(values, mayChange);
    static const QSet<QByteArray> changes = {
        "TWConfig",          "TWTourConfig", "TWGroupConfig", "TWConfigDelete",  "TourConfigDelete",
        "GroupConfigDelete", "TWPlayTour",   "TWCHStop",      "TWStopTourRun",   "TWStopGroupRun",
        "TWPlayGroup",       "TWGroupPause", "TWGroupReplay", "TourConfigModify"};
    if (!changes.contains(command))
        return {};
    if (!mayChange)
        return Answer::refusal(NoRight);
    if (command == "TWConfig")
        return create(walls, "TVID", "TVNO", values);
    if (command == "TWTourConfig")
        return create(tours, "TourID", "TourNo", values);
    if (command == "TWGroupConfig")
        return create(groups, "GroupID", "GroupNo", values);
    if (command == "TWConfigDelete")
        return remove(walls, values["TVID"]);
    if (command == "TourConfigDelete")
        return remove(tours, values["TourID"]);
    if (command == "GroupConfigDelete")
        return remove(groups, values["GroupID"]);
    if (command == "TourConfigModify")
        return modifyTour(values);
    if (command == "TWPlayTour")
        return startTour(values);
    if (command == "TWPlayGroup")
        return startGroup(values["GroupID"]);
    if (command == "TWGroupPause" || command == "TWGroupReplay")
        return pauseGroup(values["GroupID"], command == "TWGroupPause");
    if (command == "TWCHStop") {
        WallWindow* window = findWindow(values, "DisplayGUID");
        if (!window)
            return Answer::refusal(Failed);
        clear(*window);
        return Answer();
    }
    const QString id = values[command == "TWStopTourRun" ? "TourID" : "GroupID"];
    if (!findConfig(tours, id) && !findConfig(groups, id))
        return Answer::refusal(Failed);
    stop(id);
    return Answer();
}

template <typename Kind>
Answer TvWall::create(std::vector<Kind>& all, const char* idName, const char* numberName,
                      const Values& values)
{
    Kind config;
    config.id = newId(values["DomainID"]);
    config.name = values["Name"];
    config.domain = values["DomainID"];
    config.area = values["AreaID"];
    config.number = values.number(numberName);
    if constexpr (std::is_same_v<Kind, Tour>)
        config.startsOver = values.number("AutoJump") == 1;
    all.push_back(config);
    return XmlText().element(idName, config.id);
}

template <typename Kind>
Answer TvWall::remove(std::vector<Kind>& all, const QString& id)
{
    if (!findConfig(all, id))
        return Answer::refusal(Failed);
    stop(id);
    std::erase_if(all, [&](const Kind& config) { return config.id == id; });
    return {};
}

Answer TvWall::modifyTour(const Values& values)
{
    const QString id = values["TourID"];
    if (!findConfig(tours, id))
        return Answer::refusal(Failed);
    Answer answer;
    answer.question = Question{
        "TourModifyQuery", XmlText().element("TourID", id).text(), [=, this](const Values& told) {
            Tour* tour = findConfig(tours, id);
            const QStringList cameras = told.all("Encoder");
            const QStringList seconds = told.all("Inter");
            if (!tour || told["code"] != u"0" || told["TourID"] != id || seconds.size() != cameras.size())
                return;
            tour->name = values["Name"];
            tour->number = values.number("TourNo");
            tour->startsOver = values.number("AutoJump") == 1;
            tour->steps.clear();
            for (qsizetype i = 0; i < cameras.size(); ++i)
                tour->steps.push_back({seconds[i].toInt(), cameras[i] == u"NULL" ? QString() : cameras[i]});
        }};
    return answer;
}

template <typename Kind>
Answer TvWall::list(const std::vector<Kind>& all, const char* listName, const char* itemName,
                    const char* idName, const Values& values) const
{
    XmlText items;
    for (const Kind& config : all) {
        if ((!values["DomainID"].isEmpty() && values["DomainID"] != config.domain) ||
            (!values["AreaID"].isEmpty() && values["AreaID"] != config.area))
            continue;
        items.open(itemName).element(idName, config.id);
        if constexpr (std::is_same_v<Kind, Group>) {
            const Wall* wall = findConfig(walls, config.wall);
            items.element("GroupNo", config.number)
                .element("GroupName", config.name)
                .element("TVID", config.wall)
                .element("Name", wall ? wall->name : QString())
                .element("MonitorCount", wall ? qint64(wall->monitors.size()) : 0);
        } else {
            items.element(std::is_same_v<Kind, Wall> ? "TVNO" : "TourNo", config.number)
                .element("Name", config.name);
        }
        items.close(itemName);
    }
    return XmlText().open(listName).raw(items.text()).close(listName);
}

Answer TvWall::wallConfig(const QString& id) const
{
    const Wall* wall = findConfig(walls, id);
    if (!wall)
        return Answer::refusal(Failed);
    XmlText list;
    for (int i = 0; i < int(wall->monitors.size()); ++i) {
        const Monitor& monitor = monitors[size_t(wall->monitors[size_t(i)])];
        list.raw("<Monitor" + attribute("No", i + 1) + ">")
            .element("Index", i)
            .element("Left", i % 2)
            .element("Top", i / 2)
            .element("Right", i % 2 + 1)
            .element("Bottom", i / 2 + 1)
            .element("DisplayGUID", monitor.display)
            .element("DisplayName", monitor.name)
            .close("Monitor");
    }
    return XmlText()
        .element("TVID", id)
        .element("MonitorCount", qint64(wall->monitors.size()))
        .element("SplitX", 2)
        .element("SplitY", 2)
        .open("MonitorList")
        .raw(list.text())
        .close("MonitorList");
}

Answer TvWall::tourConfig(const QString& id) const
{
    const Tour* tour = findConfig(tours, id);
    if (!tour)
        return Answer::refusal(Failed);
    XmlText steps;
    int number = 0;
    for (const TourStep& step : tour->steps) {
        const Channel* camera = fleet.findChannel(step.camera);
        steps.raw("<step" + attribute("No", ++number) + attribute("Inter", step.seconds) +
                  attribute("DomainID", step.camera.left(6)) +
                  attribute("EncoderGUID", step.camera.isEmpty() ? u"NULL"_s : step.camera) +
                  attribute("EncoderName", camera ? camera->name : QString()) + "/>");
    }
    return XmlText()
        .element("DomainID", tour->domain)
        .element("AreaID", tour->area)
        .element("TourID", id)
        .element("Name", tour->name)
        .element("TourNo", tour->number)
        .element("Steps", qint64(tour->steps.size()))
        .element("AutoJump", tour->startsOver)
        .open("StepList")
        .raw(steps.text())
        .close("StepList");
}

Answer TvWall::groupConfig(const QString& id) const
{
    const Group* group = findConfig(groups, id);
    if (!group)
        return Answer::refusal(Failed);
    XmlText steps;
    for (const GroupStep& step : group->steps)
        steps.raw("<Step" + attribute("StepID", step.id) + attribute("Inter", step.seconds) + "/>");
    return XmlText().open("parameters").raw(steps.text()).close("parameters");
}

Answer TvWall::groupStep(const QString& id) const
{
    for (const Group& group : groups) {
        for (const GroupStep& step : group.steps) {
            if (step.id != id)
                continue;
            XmlText list;
            for (int i = 0; i < int(step.cameras.size()); ++i) {
                list.raw("<Monitor" + attribute("MonitorNo", i + 1) + attribute("WndModeID", modeId(1)) +
                         ">");
                int number = 0;
                for (const QString& GUID : step.cameras[size_t(i)]) {
                    const Channel* camera = fleet.findChannel(GUID);
                    list.raw("<Wnd" + attribute("WndNo", ++number) + attribute("EncoderGUID", GUID) +
                             attribute("GUName", camera ? camera->name : QString()) + "/>");
                }
                list.close("Monitor");
            }
            return XmlText().open("MonitorList").raw(list.text()).close("MonitorList");
        }
    }
    return Answer::refusal(Failed);
}

// --- What runs ---

Answer TvWall::play(const Values& values, bool mayChange)
{
    const QString camera = values["EncoderGUID"];
    Answer answer;
    answer.attributes = attribute("encode_guid", camera);
    const Channel* channel = fleet.findChannel(camera);
    Monitor* monitor = findMonitor(values["DisplayGUID"]);
    const int split = splitOf(values["WndModeID"]);
    if (!mayChange) {
        answer.code = NoRight;
    } else if (!channel || !channel->isVideo() || !monitor || split == 0 || values.number("WindowNo") < 1 ||
               values.number("WindowNo") > split * split) {
        answer.code = Failed;
    } else {
        setSplit(*monitor, split);
        WallWindow& window = monitor->windows[size_t(values.number("WindowNo") - 1)];
        if (window.locked && window.camera != camera) {
            answer.code = Locked;
        } else {
            stopIn(&window);
            show(window, camera, 0);
        }
    }
    return answer;
}

Answer TvWall::startTour(const Values& values)
{
    const Tour* tour = findConfig(tours, values["TourID"]);
    Monitor* monitor = findMonitor(values["DisplayGUID"]);
    if (!tour || tour->steps.empty() || !monitor)
        return Answer::refusal(Failed);
    if (const int split = splitOf(values["WndModeID"]))
        setSplit(*monitor, split);
    WallWindow* window = findWindow(values, "DisplayGUID");
    if (!window)
        return Answer::refusal(Failed);
    if (window->locked)
        return Answer::refusal(Locked);
    stopIn(window);
    runs.push_back({tour->id, window});
    advance(runs.back());
    return {};
}

Answer TvWall::startGroup(const QString& id)
{
    const Group* group = findConfig(groups, id);
    if (!group || group->steps.empty())
        return Answer::refusal(Failed);
    stop(id);
    runs.push_back({id});
    advance(runs.back());
    return {};
}

Answer TvWall::pauseGroup(const QString& id, bool paused)
{
    for (Run& run : runs) {
        if (run.id == id) {
            run.paused = paused;
            return {};
        }
    }
    return Answer::refusal(Failed);
}

Answer TvWall::runState(const QString& id, bool isKnown) const
{
    constexpr int standsStill = 1, unknown = 2;
    if (!isKnown)
        return Answer::refusal(unknown);
    const bool isRunning =
        std::any_of(runs.begin(), runs.end(), [&](const Run& run) { return run.id == id && !run.paused; });
    return isRunning ? Answer() : Answer::refusal(standsStill);
}

bool TvWall::advance(Run& run)
{
    if (const Tour* tour = findConfig(tours, run.id)) {
        if (run.next >= tour->steps.size()) {
            if (!tour->startsOver || tour->steps.empty())
                return false;
            run.next = 0;
        }
        const TourStep& step = tour->steps[run.next++];
        show(*run.window, step.camera, 1);
        run.due = Clock::now() + std::chrono::seconds(std::max(1, step.seconds));
        return true;
    }
    const Group* group = findConfig(groups, run.id);
    const Wall* wall = group ? findConfig(walls, group->wall) : nullptr;
    if (!wall || group->steps.empty())
        return false;
    const GroupStep& step = group->steps[run.next++ % group->steps.size()];
    for (size_t i = 0; i < std::min(step.cameras.size(), wall->monitors.size()); ++i) {
        Monitor& monitor = monitors[size_t(wall->monitors[i])];
        for (qsizetype j = 0; j < std::min(step.cameras[i].size(), qsizetype(monitor.windows.size())); ++j)
            show(monitor.windows[size_t(j)], step.cameras[i][j], 2);
    }
    run.due = Clock::now() + std::chrono::seconds(std::max(1, step.seconds));
    return true;
}

void TvWall::goOn()
{
    const auto now = Clock::now();
    std::erase_if(runs, [&](Run& run) { return !run.paused && run.due <= now && !advance(run); });
}

bool TvWall::show(WallWindow& window, const QString& camera, int source)
{
    if (window.locked && window.camera != camera)
        return false;
    window.camera = camera;
    window.source = source;
    return true;
}

void TvWall::clear(WallWindow& window)
{
    stopIn(&window);
    window = {};
}

void TvWall::stop(const QString& id)
{
    std::erase_if(runs, [&](const Run& run) { return run.id == id; });
}

void TvWall::stopIn(const WallWindow* window)
{
    std::erase_if(runs, [&](const Run& run) { return run.window == window; });
}

void TvWall::setSplit(Monitor& monitor, int split)
{
    if (monitor.split == split)
        return;
    for (const WallWindow& window : monitor.windows)
        stopIn(&window); // they move in memory
    monitor.split = split;
    monitor.windows.resize(size_t(split * split));
}

TvWall::Monitor* TvWall::findMonitor(const QString& display)
{
    const auto found = std::find_if(monitors.begin(), monitors.end(),
                                    [&](const Monitor& monitor) { return monitor.display == display; });
    return found == monitors.end() ? nullptr : &*found;
}

WallWindow* TvWall::findWindow(const Values& values, const char* displayName)
{
    Monitor* monitor = findMonitor(values[displayName]);
    const int number = values.number("WindowNo");
    return monitor && number >= 1 && number <= int(monitor->windows.size())
               ? &monitor->windows[size_t(number - 1)]
               : nullptr;
}

// --- Commands to decoders and matrices ---

std::optional<Answer> TvWall::command(const QByteArray& command, const Values& values, const Account& account)
{
    const bool isOfMatrix = command.startsWith("Matrix");
    if (!isOfMatrix && !command.startsWith("TW_") && command != "TVStop" && command != "SetDisGuidSepMode")
        return {};
    constexpr int guest = 3;
    if (account.level == guest && command != "TW_GETINFO")
        return Answer::refusal(NoRight);
    if (isOfMatrix) {
        const int monitor = values.number("MonitorNo");
        if (command == "MatrixStepStart")
            matrix[monitor] = values.number("CameraNo");
        else if (command == "MatrixTourStart")
            matrix[monitor] = values.number("TourNo") * 10 + 1;
        for (int i = 1; command == "MatrixGroupStart" && i <= ownMonitors; ++i)
            matrix[i] = values.number("GroupNo") * 10 + i;
        return Answer();
    }

    Monitor* monitor = findMonitor(values["Displayid"]);
    if (command == "SetDisGuidSepMode") {
        const int split = splitOf(values["WndModeID"]);
        if (!monitor || split == 0)
            return Answer::refusal(Failed);
        setSplit(*monitor, split);
        return Answer();
    }
    WallWindow* window = findWindow(values, "Displayid");
    if (!window)
        return Answer::refusal(Failed);
    if (command == "TW_GETINFO")
        return windowState(*window, *monitor);
    if (command == "TVStop") {
        clear(*window);
    } else if (command == "TW_WINDOWFULL" || command == "TW_WINDOWRESTORE") {
        window->full = command == "TW_WINDOWFULL";
    } else if (command == "TW_EXPAND" || command == "TW_EXPANDRESTORE") {
        window->expanded = command == "TW_EXPAND";
    } else if (command == "TW_AUDIOPLAY") {
        window->sound = values.number("AudioFlag") == 1;
    } else if (command == "TW_LOCK") {
        window->locked = values.number("Flag") == 1;
    } else if (command == "TW_DEFCONNECT") {
        stopIn(window);
        if (!show(*window, fleet.devices().front().channels.front().GUID, 0))
            return Answer::refusal(Locked);
    } else {
        return Answer::refusal(Failed);
    }
    return Answer();
}

Answer TvWall::windowState(const WallWindow& window, const Monitor& monitor) const
{
    const Channel* camera = fleet.findChannel(window.camera);
    return XmlText()
        .element("CHNUM", 1)
        .element("WndModeID", modeId(monitor.split))
        .open("CHList")
        .open("CH")
        .element("lock", window.locked)
        .element("audioopen", window.sound)
        .element("fullscreen", window.full)
        .element("Expand", window.expanded)
        .element("switchtype", window.source)
        .element("state", !window.camera.isEmpty())
        .element("encodername", camera ? camera->name : QString())
        .close("CH")
        .close("CHList");
}

} // namespace demo
