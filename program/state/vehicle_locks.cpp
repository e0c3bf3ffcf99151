#include "program/state/vehicle_locks.h"

#include <unordered_set>

#include "netclient/devcontrol/locks.h"
#include "program/controls/texts.h"
#include "program/state/device_tree.h"
#include "program/state/notification_intake.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
template <size_t Count>
QString textOf(const std::array<quint32, Count>& texts, int value)
{
    return LoadText(value > 0 && size_t(value) < Count ? texts[size_t(value)] : texts[0]);
}
constexpr quint32 unknown = 99;
} // namespace

QString sealText(int state)
{
    return textOf<3>({unknown, 104, 105}, state);
}

QString lockText(int type)
{
    return textOf<5>({unknown, 113, 112, 106, 114}, type);
}

QString lockName(size_t position)
{
    constexpr quint32 firstGroup = 96;
    constexpr size_t inGroup = 4;
    return LoadText(firstGroup + quint32(position / inGroup)) + QString::number(position % inGroup + 1);
}

QString cardText(const QString& ICCardID)
{
    constexpr quint32 sealCard = 1379, unsealCard = 1380;
    return LoadText(ICCardID.endsWith(u'0') ? unsealCard : sealCard);
}

QString cardResultText(int errcode)
{
    return textOf<4>({117, 118, 119, 1381}, errcode);
}

VehicleLocks::VehicleLocks(LibInstance& library, const CManageList& devices, const DeviceTree& deviceTree,
                           const EventDispatcher& events, const NotificationIntake& intake,
                           const SysConfig& settings)
    : library(library), devices(devices), settings(settings)
{
    connect(&events, &EventDispatcher::locksReported, this, &VehicleLocks::takeReport);
    connect(&events, &EventDispatcher::connectionLost, this, &VehicleLocks::forgetAll);
    connect(&events, &EventDispatcher::deviceStateChanged, this,
            [this](const std::vector<DEVICE_NODE>& nodes) {
                if (!nodes.empty()) // on line, too: it may have been away without a word
                    forget(nodes.front().device.PUID.device());
            });
    connect(&intake, &NotificationIntake::resumed, this, &VehicleLocks::forgetAll);
    // Only now it is known who is on line after an outage.
    connect(&deviceTree, &DeviceTree::loaded, this, &VehicleLocks::askAllWatched);
    nextTry.setSingleShot(true);
    nextTry.setInterval(5s);
    connect(&nextTry, &QTimer::timeout, this, &VehicleLocks::askSilent);
}

VehicleLocks::~VehicleLocks()
{
    for (const auto& [vehicle, question] : questions)
        question.cancellation->cancel();
}

const LockReport* VehicleLocks::find(const DeviceId& vehicle) const
{
    const auto known = reports.find(vehicle.device());
    return known == reports.end() ? nullptr : &known->second;
}

std::vector<DeviceId> VehicleLocks::vehicles() const
{
    std::vector<DeviceId> known;
    for (const auto& [vehicle, report] : reports)
        known.push_back(vehicle);
    return known;
}

// --- What is learned ---

void VehicleLocks::takeReport(const AlarmInfo& report)
{
    if (!report.lock.isKnown())
        return;
    const DeviceId vehicle = report.PUID.device();
    const QDateTime time = PlatformTime::parse(report.lockTime);
    const LockReport* known = find(vehicle);
    if (known && known->time.isValid() && time.isValid() && time < known->time) {
        // It was held up, or the vehicle's clock was set back: only the vehicle can tell.
        const bool isDoubtful = report.lock != known->state;
        if (isAsked(vehicle))
            questions.at(vehicle).reported = report.lock;
        else if (!ask(vehicle))
            return;
        questions.at(vehicle).isDoubtful |= isDoubtful;
        return;
    }
    if (const auto question = questions.find(vehicle); question != questions.end())
        question->second = {question->second.cancellation, report.lock};
    learn(vehicle, report.lock, time);
}

void VehicleLocks::takeAnswer(const DeviceId& vehicle, const Answer<LockStateRecord>& answer)
{
    const Question question = questions.at(vehicle);
    if (answer && question.reported && answer->state != *question.reported && ask(vehicle)) {
        questions.at(vehicle).isDoubtful = true;
        return;
    }
    questions.erase(vehicle);
    if (answer)
        return learn(vehicle, answer->state, answer->Time);
    if (question.isDoubtful && reports.erase(vehicle))
        emit changed(vehicle);
    silent.push_back(vehicle);
    if (!nextTry.isActive())
        nextTry.start();
    emit unanswered(vehicle);
}

void VehicleLocks::learn(const DeviceId& vehicle, const ELockState& state, const QDateTime& time)
{
    reports[vehicle] = {state, time, Clock::steady()};
    emit changed(vehicle);
}

// --- What is forgotten ---

void VehicleLocks::forget(const DeviceId& vehicle)
{
    giveUp(vehicle);
    reports.erase(vehicle);
    askWatched(vehicle);
    emit changed(vehicle);
}

void VehicleLocks::forgetAll()
{
    std::unordered_set<DeviceId> all;
    for (const auto& [vehicle, report] : reports)
        all.insert(vehicle);
    for (const auto& [vehicle, question] : questions)
        all.insert(vehicle);
    for (const auto& [vehicle, watch] : watched)
        all.insert(vehicle);
    for (const DeviceId& vehicle : all)
        forget(vehicle);
}

// --- Questions ---

bool VehicleLocks::ask(const DeviceId& vehicle)
{
    const DeviceId id = vehicle.device();
    const auto locks = devices.FindNodeById(id.channel(DeviceId::Locks));
    if (settings.clientMode != ClientMode::Locks || !locks || !locks->device.State)
        return false;
    const bool isDoubtful = isAsked(id) && questions.at(id).isDoubtful;
    giveUp(id);
    const auto cancellation = std::make_shared<Cancellation>();
    questions[id] = {cancellation, {}, isDoubtful};
    requests.add(
        [&library = library, locks = locks->device, cancellation] {
            const Cancellation::Scope scope(*cancellation);
            return QueryRealTimeLockState(library, locks);
        },
        [this, id, cancellation](const Answer<LockStateRecord>& answer) {
            const auto question = questions.find(id);
            if (question != questions.end() && question->second.cancellation == cancellation)
                takeAnswer(id, answer);
        });
    return true;
}

void VehicleLocks::giveUp(const DeviceId& vehicle)
{
    if (const auto question = questions.find(vehicle); question != questions.end()) {
        question->second.cancellation->cancel();
        questions.erase(question);
    }
}

std::shared_ptr<void> VehicleLocks::watch(const DeviceId& vehicle)
{
    const DeviceId id = vehicle.device();
    std::shared_ptr<void> kept = watched[id].lock();
    if (!kept)
        watched[id] = kept = std::make_shared<bool>();
    askWatched(id);
    return kept;
}

bool VehicleLocks::isWatched(const DeviceId& vehicle) const
{
    const auto watch = watched.find(vehicle);
    return watch != watched.end() && !watch->second.expired();
}

void VehicleLocks::askWatched(const DeviceId& vehicle)
{
    if (isWatched(vehicle) && !find(vehicle) && !isAsked(vehicle))
        ask(vehicle);
}

void VehicleLocks::askSilent()
{
    constexpr size_t most = GroupRequests::Most / 2; // they may go on so: the others don't wait for them
    while (!silent.empty() && questions.size() < most) {
        const DeviceId vehicle = silent.front();
        std::erase(silent, vehicle);
        if (isWatched(vehicle) && !isAsked(vehicle))
            ask(vehicle);
    }
    if (!silent.empty())
        nextTry.start();
}

void VehicleLocks::askAllWatched()
{
    std::erase_if(watched, [](const auto& watch) { return watch.second.expired(); });
    for (const auto& [vehicle, watch] : watched)
        askWatched(vehicle);
}

QStringList VehicleLocks::lines(const DeviceId& vehicle) const
{
    const LockReport* known = find(vehicle);
    if (!known || settings.clientMode != ClientMode::Locks || !settings.PreviewVideoText)
        return {};
    const ELockState& state = known->state;

    QString each = LoadText(67) + u':';
    for (size_t i = 0; i < state.locks.size(); ++i) {
        if (state.locks[i].type != 0)
            each += lockName(i) + u':' + lockText(state.locks[i].type) + u' ';
    }
    return {LoadText(187) + u':' + sealText(state.state), each};
}
