#include "program/state/lock_orders.h"

#include <unordered_map>

#include <QTimer>
#include <QUrl>

#include "program/controls/texts.h"
#include "program/state/dunmarrow_app.h"
#include "program/state/helpers.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using std::chrono::milliseconds;

namespace {
using Kind = LockOrder::Kind;
using Stage = LockOrder::Stage;

/// Somebody stands at the locks and waits, but not for ever.
constexpr auto patience = 15s;
/// A vehicle that said that it obeyed may still take it back this long: "Sealing failed".
constexpr auto settling = 10s;
/// A slow one may still obey this long. Later, somebody else has moved its locks.
constexpr auto slowest = 1min;
/// Locks take a moment to move: until then a vehicle may still tell how they stood before. Without an answer,
/// the order may still be on its way to it.
milliseconds moving(const OrderResult& answer)
{
    return answer.end == OrderEnd::Unknown ? 10s : 3s;
}

bool isForCard(const LockOrder& order)
{
    return order.kind == Kind::Release;
}

bool isOf(const LockOrder& order, const DeviceId& vehicle)
{
    return order.vehicle.PUID.device() == vehicle.device();
}

/// It went out, and how the locks stand tells what came of it.
bool isAnswered(const LockOrder& order)
{
    return order.stage >= Stage::Checking && order.stage <= Stage::NotKnown;
}

void end(LockOrder& order, Stage stage)
{
    if (order.stage != stage)
        order.isRead = order.isTold = false;
    order.stage = stage;
    order.delivery.reset();
    if (stage != Stage::NotKnown)
        order.watch.reset();
}

bool isRefused(const LockOrder& order)
{
    return order.answer.end == OrderEnd::NotDone && !order.isAnswerShared;
}

/// Whether locks stand as they were ordered to; nothing when the vehicle doesn't say.
std::optional<bool> isFollowed(const LockOrder& order, const ELockState& state)
{
    if (!state.isKnown())
        return {};
    if (isForCard(order))
        return isServed(order.locks, state);
    const int wanted = order.kind == Kind::Seal ? Sealed : Unsealed;
    if (std::ranges::none_of(state.locks, &LockPosition::isFitted))
        return state.state == wanted; // it only tells of all together
    std::optional<bool> followed;
    for (size_t i = 0; i < order.locks.size(); ++i) {
        if (!order.locks[i] || !state.locks[i].isFitted())
            continue;
        if (state.seal(i) == UnknownSeal)
            return {};
        if (state.seal(i) != wanted)
            return false;
        followed = true;
    }
    return followed;
}

/// "Seal: A 12345" and the like
QString actionText(const LockOrder& order, const QString& more)
{
    return LoadText(order.kind == Kind::Seal ? 115 : 1378) + u": "_s + more;
}

/// What a thread says to the platform, if it still may. The order itself stays with the GUI thread.
std::function<KestriloResult(const std::function<bool()>& maySend)>
sending(LibInstance& library, const std::vector<LockOrder*>& orders)
{
    const LockOrder& first = *orders.front();
    if (!isForCard(first)) {
        const auto send = first.kind == Kind::Seal ? SetValueLock : GetValueLock;
        return [&library, send, vehicle = first.vehicle, locks = first.locks](const auto& maySend) {
            return send(library, vehicle, locks, maySend);
        };
    }
    QStringList pairs;
    for (const LockOrder* order : orders)
        pairs.append(u"PUID="_s + order->vehicle.PUID.device().text() + u"&ICCardID="_s +
                     QString::fromLatin1(QUrl::toPercentEncoding(order->ICCardID)));
    return [&library, request = pairs.join(u'&')](const auto& maySend) {
        return BatchCMDUNLock(library, request, maySend);
    };
}
} // namespace

LockOrders::LockOrders(CDunmarrowApp& app) : app(app)
{
    connect(&app.deliveries, &Deliveries::withdrawn, this, &LockOrders::withdraw);
    connect(&app.events, &EventDispatcher::connectionLost, this, &LockOrders::withdraw);
    connect(&app.events, &EventDispatcher::sessionEnded, this, [this] {
        isSessionOver = true;
        withdraw();
    });
    connect(&app.locks, &VehicleLocks::changed, this, &LockOrders::judgeAll);
    connect(&app.locks, &VehicleLocks::unanswered, this, &LockOrders::judgeAll);
    connect(&app.events, &EventDispatcher::locksReported, this, &LockOrders::takeBack);
    connect(&app.drivers, &WaitingDrivers::changed, this, &LockOrders::followDrivers);
}

LockOrders::~LockOrders()
{
    for (const Lane* lane : {&vehicles, &cards}) {
        if (lane->permit)
            lane->permit->take();
    }
}

// --- Giving them ---

void LockOrders::give(Kind next, const std::vector<Target>& targets, int ofVehicles)
{
    std::erase_if(orders, [](const LockOrder& order) { return !isForCard(order) && !order.isUnderWay(); });
    ++batch;
    kind = next;
    ticked = ofVehicles;
    std::list<LockOrder> given;
    for (const Target& target : targets) {
        const auto node = app.devices.FindNodeById(target.vehicle.device().channel(DeviceId::Locks));
        if (!node)
            continue;
        LockOrder order{kind, node->device, target.locks};
        if (kind == Kind::Seal)
            order.locks.fill(true);
        given.push_back(std::move(order));
    }
    add(std::move(given));
    sendNext(vehicles);
    tell(false);
}

void LockOrders::release(const std::vector<WaitingDriver>& drivers)
{
    std::list<LockOrder> given;
    for (const WaitingDriver& driver : drivers) {
        const bool isBeingServed = std::ranges::any_of(orders, [&driver](const LockOrder& order) {
            return isForCard(order) && order.isUnderWay() && isOf(order, driver.card.PUID);
        });
        if (isBeingServed)
            continue;
        LockOrder order{Kind::Release, {}, driver.sealed, driver.card.ICCardID};
        order.vehicle.PUID = driver.card.PUID.device();
        order.vehicle.PUName = driver.card.sourceName;
        if (const auto node = app.devices.GetDeviceNode(driver.card.PUID))
            order.vehicle = node->device;
        given.push_back(std::move(order));
    }
    add(std::move(given));
    sendNext(cards);
    tell(true);
}

void LockOrders::add(std::list<LockOrder> given)
{
    std::unordered_map<DeviceId, bool> ordered; ///< whether it will be sent
    for (LockOrder& order : given) {
        const DeviceId vehicle = order.vehicle.PUID.device();
        const auto right = order.kind == Kind::Seal ? DeviceRight::Seal : DeviceRight::Unseal;
        const auto node = app.devices.FindNodeById(vehicle.channel(DeviceId::Locks));
        order.batch = batch;
        order.given = Clock::steady();
        order.stage = !node || !node->device.may(right) ? Stage::NoRight
                      : !node->device.State             ? Stage::OffLine
                                                        : Stage::Waiting;
        ordered[vehicle] = order.stage == Stage::Waiting;
        if (order.stage == Stage::Waiting)
            order.delivery = app.deliveries.begin(actionText(order, order.vehicle.PUName));
    }
    // The locks follow the last order: what came of earlier ones can't be told any more, and none may go out
    // after it.
    const auto isOverruled = [&ordered](const LockOrder* sent) {
        const auto later = ordered.find(sent->vehicle.PUID.device());
        return later != ordered.end() && later->second;
    };
    if (std::ranges::any_of(cards.underWay, isOverruled))
        keepBack(cards);
    std::array<bool, 2> isWithdrawn{};
    for (auto earlier = orders.begin(); earlier != orders.end();) {
        const auto order = earlier++;
        const auto later = ordered.find(order->vehicle.PUID.device());
        if (order->stage == Stage::Sent || later == ordered.end() || (order->isUnderWay() && !later->second))
            continue;
        if (order->stage != Stage::Waiting) {
            orders.erase(order);
        } else {
            end(*order, Stage::Withdrawn);
            isWithdrawn[isForCard(*order)] = true;
        }
    }
    orders.splice(orders.end(), given);
    for (Lane* lane : {&vehicles, &cards}) {
        if (!isWithdrawn[lane->forCards])
            continue;
        sendNext(*lane);
        tell(lane->forCards);
    }
}

// --- Sending them ---

void LockOrders::sendNext(Lane& lane)
{
    if (lane.wanted)
        return;
    const Lane& other = lane.forCards ? vehicles : cards;
    bool isForgotten = false;
    milliseconds latest = milliseconds::max();
    for (LockOrder& order : orders) {
        if (isForCard(order) != lane.forCards || order.stage != Stage::Waiting ||
            lane.underWay.size() == lane.most)
            continue;
        const auto isForTheSame = [&order](const LockOrder* sent) { return isOf(*sent, order.vehicle.PUID); };
        if (std::ranges::any_of(other.underWay, isForTheSame))
            continue; // they could overtake each other
        if (order.kind != Kind::Seal) {
            const milliseconds last = std::max(order.given, lane.lastAnswer) + patience;
            if (Clock::steady() > last) {
                end(order, Stage::TooLate);
                continue;
            }
            latest = std::min(latest, last);
        }
        // From now on its locks don't tell what came of an earlier one.
        isForgotten |= std::erase_if(orders, [&order](const LockOrder& earlier) {
                           return isAnswered(earlier) && isOf(earlier, order.vehicle.PUID);
                       }) > 0;
        order.stage = Stage::Sent;
        lane.underWay.push_back(&order);
    }
    if (lane.underWay.empty())
        return;
    lane.wanted = std::make_shared<bool>();
    lane.permit = std::make_shared<SendingPermit>();
    runAtOnce([this, &lane, latest, token = std::weak_ptr(lane.wanted), permit = lane.permit,
               send = sending(app.library, lane.underWay)] {
        bool isTooLate = false;
        const auto maySend = [&] {
            isTooLate = Clock::steady() > latest;
            return !isTooLate && permit->take();
        };
        std::optional<OrderResult> answer = giveOrder([&] { return send(maySend); });
        if (isTooLate)
            answer.reset();
        callOnGuiThread([this, &lane, token, answer] {
            if (!token.expired())
                takeAnswer(lane, answer);
        });
    });
    if (isForgotten)
        emit changed(other.forCards);
}

void LockOrders::takeAnswer(Lane& lane, std::optional<OrderResult> answer)
{
    lane.wanted.reset();
    const bool isSent = !lane.permit->take(); // not if there was no connection, either
    const std::vector<LockOrder*> answered = std::exchange(lane.underWay, {});
    if (answer && isSent && (answer->isDone() || answer->result == KestriloResult::Failed))
        lane.lastAnswer = Clock::steady();
    for (LockOrder* order : answered) {
        if (!answer) {
            order->stage = Stage::Waiting; // too late for one of them at least, which sendNext() ends
            continue;
        }
        order->answer = *answer;
        order->answered = Clock::steady();
        if (!isSent) {
            end(*order, Stage::NotDone);
            continue;
        }
        order->stage = Stage::Checking;
        order->isAnswerShared = answered.size() > 1;
        order->delivery = app.deliveries.begin(); // in a moment it is known what came of it
        const bool isAsked = app.locks.ask(order->vehicle.PUID);
        order->watch = app.locks.watch(order->vehicle.PUID); // asks, too, unless it is asked already
        if (!isAsked)
            judge(*order);
        emit sent(*order);
    }
    sendNext(lane);
    tell(lane.forCards);
    Lane& other = lane.forCards ? vehicles : cards;
    const bool isOtherWaiting = std::ranges::any_of(orders, [&other](const LockOrder& order) {
        return isForCard(order) == other.forCards && order.stage == Stage::Waiting;
    });
    if (isOtherWaiting && !other.wanted) { // perhaps for this answer
        sendNext(other);
        tell(other.forCards);
    }
}

/// The platform may still be asked for a sign of life: until then nothing is sent, and all wait again.
bool LockOrders::keepBack(Lane& lane)
{
    if (!lane.wanted || !lane.permit->take())
        return false;
    lane.wanted.reset();
    for (LockOrder* order : std::exchange(lane.underWay, {}))
        order->stage = Stage::Waiting;
    return true;
}

void LockOrders::withdraw()
{
    keepBack(vehicles);
    keepBack(cards);
    for (LockOrder& order : orders) {
        if (order.stage == Stage::Waiting)
            end(order, Stage::Withdrawn);
        else if (order.stage == Stage::Sent)
            order.delivery = app.deliveries.begin(); // the end of the session waits for it, but not long
    }
    tell(false);
    tell(true);
}

void LockOrders::clear()
{
    withdraw();
    for (Lane* lane : {&vehicles, &cards}) {
        lane->wanted.reset();
        lane->underWay.clear();
    }
    for (LockOrder& order : orders) {
        if (order.isUnderWay())
            end(order, Stage::NotKnown);
    }
    tell(false);
    tell(true);
    orders.clear();
    isSessionOver = false;
    emit changed(false);
    emit changed(true);
}

// --- What came of them ---

void LockOrders::judgeAll(const DeviceId& vehicle)
{
    std::array<bool, 2> isChanged{};
    for (LockOrder& order : orders) {
        if (!isAnswered(order) || !isOf(order, vehicle))
            continue;
        if (order.stage == Stage::Checking && app.locks.isAsked(vehicle))
            continue; // the answer says more
        const Stage before = order.stage;
        judge(order);
        isChanged[isForCard(order)] |= order.stage != before;
    }
    for (const bool forCards : {false, true}) {
        if (isChanged[forCards])
            tell(forCards);
    }
}

void LockOrders::judge(LockOrder& order)
{
    const LockReport* report = app.locks.find(order.vehicle.PUID);
    const bool isNews = report && report->learned >= order.answered;
    std::optional<bool> followed;
    if (isNews)
        followed = isFollowed(order, report->state);
    const milliseconds since = Clock::steady() - order.answered;
    if (order.stage != Stage::Checking) {
        // Locks that stand otherwise by now tell nothing: somebody may have moved them again.
        if (since >= slowest)
            order.watch.reset();
        else if (followed == true)
            end(order, Stage::Done);
        return;
    }
    const milliseconds toMove = moving(order.answer);
    if (followed == false && !isRefused(order) && report->learned - order.answered < toMove) {
        if (!std::exchange(order.isAskedAgain, true))
            QTimer::singleShot(toMove + 100ms, Qt::PreciseTimer, this, [this, vehicle = order.vehicle.PUID] {
                if (!app.locks.ask(vehicle))
                    judgeAll(vehicle);
            });
        if (since < toMove)
            return;
        followed.reset(); // it was asked again, and didn't answer
    }
    const bool isKnown = followed || isRefused(order);
    end(order, followed == true ? Stage::Done : isKnown ? Stage::NotDone : Stage::NotKnown);
}

void LockOrders::takeBack(const AlarmInfo& alarm)
{
    const auto order = std::ranges::find_if(orders, [&alarm](const LockOrder& order) {
        return order.stage == Stage::Done && isOf(order, alarm.PUID);
    });
    if (order == orders.end() || Clock::steady() - order->answered >= settling)
        return;
    const bool hasFailed = alarm.kind == AlarmKind::LockSilent ||
                           (alarm.kind == AlarmKind::LockSealingFailed && order->kind == Kind::Seal);
    const LockReport* report = app.locks.find(alarm.PUID);
    if (!alarm.begins || !hasFailed || !report || isFollowed(*order, report->state) != false)
        return;
    end(*order, Stage::NotDone);
    tell(isForCard(*order));
}

/// Whoever was served, or left, needs no answer. What isn't sent yet for him would open a vehicle that may
/// have been sealed again.
bool LockOrders::isForNobody(const LockOrder& order) const
{
    if (!isForCard(order))
        return false;
    const WaitingDriver* driver = app.drivers.find(order.vehicle.PUID);
    return !driver || driver->card.ICCardID != order.ICCardID;
}

void LockOrders::followDrivers()
{
    const auto hasLeft = [this](const LockOrder* order) { return isForNobody(*order); };
    if (std::ranges::any_of(cards.underWay, hasLeft) && keepBack(cards)) {
        tell(true); // forgets him
        sendNext(cards);
    }
    tell(true);
}

/// An open window shows it. What none shows becomes a note.
void LockOrders::tell(bool forCards)
{
    std::erase_if(orders, [this](const LockOrder& order) {
        return order.stage != Stage::Sent && order.stage != Stage::Checking && isForNobody(order);
    });
    emit changed(forCards);

    std::vector<LockOrder*> done;
    bool areAllDone = !forCards;
    for (LockOrder& order : orders) {
        if (isForCard(order) != forCards)
            continue;
        if (order.isFailure() && !order.isRead && !std::exchange(order.isTold, true))
            app.failures.tell(order.vehicle.PUName,
                              [this, end = LockOrder{order.kind, {}, {}, {}, order.stage, order.answer}] {
                                  return actionText(end, reason(end));
                              });
        if (order.stage == Stage::Done && !order.isRead && !order.isTold)
            done.push_back(&order);
        areAllDone = areAllDone && order.stage == Stage::Done;
    }
    if (done.empty() || !areAllDone)
        return;
    for (LockOrder* order : done)
        order->isTold = true;
    app.ShowNote(NoteKind::Notice, summary());
}

void LockOrders::markRead(bool forCards)
{
    for (LockOrder& order : orders) {
        if (isForCard(order) == forCards && !order.isUnderWay() && !isSessionOver)
            order.isRead = true;
    }
}

void LockOrders::forgetRead()
{
    std::erase_if(orders, [](const LockOrder& order) { return !isForCard(order) && order.isRead; });
    emit changed(false);
}

bool LockOrders::isSending() const
{
    return std::ranges::any_of(
        orders, [](const LockOrder& order) { return !isForCard(order) && order.stage < Stage::Checking; });
}

QString LockOrders::summary() const
{
    const auto done = std::ranges::count_if(orders, [this](const LockOrder& order) {
        return !isForCard(order) && order.batch == batch && order.stage == Stage::Done;
    });
    return fillText(LoadText(2570), {sealText(kind == Kind::Seal ? Sealed : Unsealed), int(done), ticked});
}

QString LockOrders::reason(const LockOrder& order) const
{
    constexpr quint32 lockIsSilent = 1381, notConfirmed = 2574, tooLate = 2575, notSent = 2576, offLine = 257,
                      noRight = 1285;
    switch (order.stage) {
    case Stage::NotDone:
        return order.answer.isDone() ? LoadText(lockIsSilent)
                                     : GetErrorText(quint32(order.answer.result), app.edition().ErrorReport);
    case Stage::NotKnown:
        return LoadText(notConfirmed);
    case Stage::TooLate:
        return LoadText(tooLate);
    case Stage::Withdrawn:
        return LoadText(notSent);
    case Stage::OffLine:
        return LoadText(offLine);
    case Stage::NoRight:
        return LoadText(noRight);
    default:
        return {};
    }
}
