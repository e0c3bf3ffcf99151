#pragma once

#include <chrono>

#include <QTimer>

#include "demo/fleet/fleet.h"
#include "demo/wire/answer.h"

namespace demo {

struct Account;

/// One window of a display on a TV wall.
struct WallWindow
{
    QString camera; ///< its GUID; empty when it is dark
    int source = 0; ///< what chose the camera: 0 a user, 1 a tour, 2 a group
    bool sound = false;
    bool locked = false; ///< keeps its camera
    bool full = false;
    bool expanded = false;

    bool operator==(const WallWindow&) const = default;
};

/// The platform's TV walls, and the tours and groups that run on them: one state for all clients.
class TvWall : public QObject
{
public:
    /// One wall of four monitors with a tour and a group, and one whose decoder never answers.
    explicit TvWall(const Fleet& fleet);

    /// Answers a request on the session; nothing when it is about something else.
    std::optional<Answer> answer(const QByteArray& command, const Values& values, const Account& account);
    /// Carries out a command to a decoder or matrix; nothing when it is about something else.
    std::optional<Answer> command(const QByteArray& command, const Values& values, const Account& account);
    bool neverAnswers(const QString& PUID) const;

    /// Both are counted from 1; an empty window when there is none.
    WallWindow window(int monitor, int number) const;
    /// The camera that a matrix shows on a monitor; 0 for none.
    int matrixCamera(int monitor) const { return matrix.value(monitor); }
    /// The cameras of a tour, in order.
    QStringList tourCameras(const QString& TourID) const;

private:
    using Clock = std::chrono::steady_clock;
    struct Monitor
    {
        QString display;
        QString name;
        int split = 2; ///< windows in a row and in a column
        std::vector<WallWindow> windows = std::vector<WallWindow>(4);
    };
    struct Config
    {
        QString id;
        QString name;
        QString domain;
        QString area;
        int number = 0;
    };
    struct Wall : Config
    {
        std::vector<int> monitors; ///< indexes of all monitors
    };
    struct TourStep
    {
        int seconds = 0;
        QString camera; ///< empty for a pause
    };
    struct Tour : Config
    {
        bool startsOver = true;
        std::vector<TourStep> steps;
    };
    struct GroupStep
    {
        QString id;
        int seconds = 0;
        std::vector<QStringList> cameras; ///< by monitor of the wall and window
    };
    struct Group : Config
    {
        QString wall;
        std::vector<GroupStep> steps;
    };
    /// A tour in a window, or a group on its wall.
    struct Run
    {
        QString id;
        WallWindow* window = nullptr; ///< of a tour
        size_t next = 0;              ///< step
        Clock::time_point due{};
        bool paused = false;
    };

    QString newId(const QString& domain);
    template <typename Kind>
    Answer create(std::vector<Kind>& all, const char* idName, const char* numberName, const Values& values);
    template <typename Kind>
    Answer remove(std::vector<Kind>& all, const QString& id);
    Answer modifyTour(const Values& values);
    template <typename Kind>
    Answer list(const std::vector<Kind>& all, const char* listName, const char* itemName, const char* idName,
                const Values& values) const;
    Answer wallConfig(const QString& id) const;
    Answer tourConfig(const QString& id) const;
    Answer groupConfig(const QString& id) const;
    Answer groupStep(const QString& id) const;
    Answer play(const Values& values, bool mayChange);
    Answer startTour(const Values& values);
    Answer startGroup(const QString& id);
    Answer pauseGroup(const QString& id, bool paused);
    Answer runState(const QString& id, bool isKnown) const;

    Monitor* findMonitor(const QString& display);
    WallWindow* findWindow(const Values& values, const char* displayName);
    bool show(WallWindow& window, const QString& camera, int source);
    void clear(WallWindow& window);
    void stop(const QString& id);
    void stopIn(const WallWindow* window);
    void setSplit(Monitor& monitor, int split);
    /// Shows the next step; false at the end of a tour that does not start over.
    bool advance(Run& run);
    void goOn();
    Answer windowState(const WallWindow& window, const Monitor& monitor) const;

    const Fleet& fleet;
    std::vector<Monitor> monitors;
    std::vector<Wall> walls;
    std::vector<Tour> tours;
    std::vector<Group> groups;
    std::vector<Run> runs;
    QHash<int, int> matrix; ///< cameras by monitor
    int lastId = 0;
    QTimer timer;
};

} // namespace demo
