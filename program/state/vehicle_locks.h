#pragma once

#include <deque>
#include <unordered_map>

#include <QObject>
#include <QTimer>

#include "netclient/session/session.h"
#include "program/state/group_requests.h"
#include "support/records/alarm_info.h"

class CManageList;
class DeviceTree;
class EventDispatcher;
class NotificationIntake;
struct SysConfig;

/// LockSeal of a vehicle or of one lock, and condition of one (LockPosition::type), in words.
QString sealText(int state);
QString lockText(int type);
/// A vehicle's locks stand in three groups of four: "Lock A1" is 0, "Lock C4" is 11.
QString lockName(size_t position);
/// What the card of a lock is for, which the last digit of its number says, and what came of holding it to
/// the lock (errcode of an alarm).
QString cardText(const QString& ICCardID);
QString cardResultText(int errcode);

/// What a vehicle told of its locks.
struct LockReport
{
    ELockState state;
    QDateTime time;                      ///< by the vehicle's clock; invalid when it told none
    std::chrono::milliseconds learned{}; ///< Clock::steady() when it came
};

/// How the locks of each vehicle stand. All windows ask here; it learns from whatever lock event is pushed,
/// and from every answer, whoever asked.
///
/// It forgets a vehicle that goes off line, and all of them when the connection is lost, when pushes come
/// again after they may have got lost, and when the user signs out: nobody tells what happens meanwhile.
class VehicleLocks : public QObject
{
    Q_OBJECT

public:
    VehicleLocks(LibInstance& library, const CManageList& devices, const DeviceTree& deviceTree,
                 const EventDispatcher& events, const NotificationIntake& intake, const SysConfig& settings);
    ~VehicleLocks() override;

    /// Null when nothing is known; good until the next signal.
    const LockReport* find(const DeviceId& vehicle) const;
    /// Those of which something is known.
    std::vector<DeviceId> vehicles() const;
    /// As it is written over live video, in two lines; none when nothing is known of the vehicle, or when the
    /// settings want no text.
    QStringList lines(const DeviceId& vehicle) const;

    /// Asks a vehicle, whether its locks are known or not. False when it can't answer, being off line. An
    /// earlier question is given up: its answer might be from before.
    bool ask(const DeviceId& vehicle);
    bool isAsked(const DeviceId& vehicle) const { return questions.contains(vehicle.device()); }

    /// As long as somebody keeps this, the vehicle is asked whenever nothing is known of it and it can
    /// answer, and again after each question that brought no answer.
    [[nodiscard]] std::shared_ptr<void> watch(const DeviceId& vehicle);

    /// The user signs out.
    void clear() { forgetAll(); }

signals:
    /// Something was learned of it, or all was forgotten.
    void changed(const DeviceId& vehicle);
    /// A question brought no answer.
    void unanswered(const DeviceId& vehicle);

private:
    struct Question
    {
        std::shared_ptr<Cancellation> cancellation;
        std::optional<ELockState> reported{}; ///< meanwhile: which of both is older?
        bool isDoubtful = false; ///< what is known was contradicted: without an answer it is forgotten
    };

    void takeReport(const AlarmInfo& report);
    void takeAnswer(const DeviceId& vehicle, const Answer<LockStateRecord>& answer);
    void learn(const DeviceId& vehicle, const ELockState& state, const QDateTime& time);
    void forget(const DeviceId& vehicle);
    void forgetAll();
    void giveUp(const DeviceId& vehicle);
    bool isWatched(const DeviceId& vehicle) const;
    void askWatched(const DeviceId& vehicle);
    void askAllWatched();
    void askSilent();

    LibInstance& library;
    const CManageList& devices;
    const SysConfig& settings;
    std::unordered_map<DeviceId, LockReport> reports;
    std::unordered_map<DeviceId, Question> questions;
    std::unordered_map<DeviceId, std::weak_ptr<void>> watched;
    std::deque<DeviceId> silent; ///< since their last questions; they are asked again in turn
    QTimer nextTry;
    GroupRequests requests;
};
