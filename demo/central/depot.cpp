/*
 * Keeps the state of one gate and one defense zone at the last device of the fleet and answers for
 * both. Queries of a session and commands to the device come in separately, and both return
 * nothing for what is not theirs, so that the caller can try elsewhere. The barrier's position is
 * not stored but worked out from two lasting orders, the alarm output and a time limit, with the
 * order to stay closed winning. The zone is armed or not, with a bypass that arming clears, and
 * that decides whether an alarm of its input is told.
 */
#include "demo/central/depot.h"

#include "demo/central/queries.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

// A channel's three characters are one digit for its kind and two for its number, so this is
// number 1 of kind 2.
constexpr QByteArrayView inputChannel = "201";
constexpr QByteArrayView entranceCamera = "001";
const QString doorSystem = u"4499000800000001"_s;
const QString doorServer = u"4499000800000002"_s;
const QString doorArea = u"4499000800000003"_s;
const QString gate = u"4499000800000004"_s;
const QString zone = u"4499000700000001"_s;

// Codes for the answers. operate returns them, and command hands them to Answer::refusal; as 0
// counts as success, even a Done can go that way.
enum Code
{
    Done = 0,
    Failed = 1,
    Blocked = 2,
    OffLine = 3,
    NoRight = 4
};

/// Of ControlDoor, and what the door commands amount to.
enum Operation
{
    Open = 1,
    KeepOpen = 2,
    EndKeepOpen = 3,
    KeepClosed = 4,
    EndKeepClosed = 5
};

// Gives 0 for a command that is not in the table; no Operation has that value, so command can tell
// it apart.
int operationOf(const QByteArray& command)
{
    static const QHash<QByteArray, int> operations = {{"DoorRemoteOpen", Open},
                                                      {"EnableDoorCriticalPass", KeepOpen},
                                                      {"DisableDoorCriticalPass", EndKeepOpen},
                                                      {"EnableDoorCriticalBlock", KeepClosed},
                                                      {"DisableDoorCriticalBlock", EndKeepClosed}};
    return operations.value(command);
}

// Values are escaped, names are taken as they are. An empty value still writes its attribute, as
// with UpDoorAreaID.
QByteArray element(const QByteArray& name, const QList<std::pair<const char*, QString>>& attributes)
{
    QByteArray text = '<' + name;
    for (const auto& [key, value] : attributes)
        text += QByteArray(" ") + key + "=\"" + XmlText::escaped(value) + '"';
    return text + "/>";
}

Answer parameters(const QByteArray& rows)
{
    return XmlText().open("parameters").raw(rows).close("parameters");
}

} // namespace

// The fleet needs at least one device and one domain, and must outlive the depot. Of five devices,
// index 4 is the depot's; it is fixed here, so the order of devices must not change afterwards.
Depot::Depot(const Fleet& fleet)
    : fleet(fleet),
      device(int(fleet.devices().size()) - 1),
      PUID(fleet.devices().back().PUID),
      domain(fleet.domains().front().id)
{
}

std::optional<Answer> Depot::answer(const QByteArray& command, const Values& values, const Account& account)
{
    constexpr int guest = 3;
    const bool mayChange = account.level != guest;
    if (command == "QueryDoorSysList")
        return parameters(element("DoorSysInfo", {{"DoorSysPUID", PUID},
                                                  {"DoorSysID", doorSystem},
                                                  {"DoorSysName", u"停车场门禁"_s},
                                                  {"SysMode", u"1"_s},
                                                  {"HeartFreq", u"15"_s},
                                                  {"State", QString::number(fleet.state(device).onLine)}}));
    if (command == "QueryDoorServerList")
        return values["DoorSysID"] != doorSystem
                   ? Answer::refusal(Failed)
                   : parameters(element("DoorServerInfo", {{"DoorServerID", doorServer},
                                                           {"DoorServerName", u"道闸控制器"_s},
                                                           {"AccessMode", u"1"_s},
                                                           {"DoorServerAddr", u"10.0.0.8"_s},
                                                           {"Port", u"8000"_s},
                                                           {"DoorServerType", u"1"_s},
                                                           {"SubType", u"0"_s},
                                                           {"Baud", u"9600"_s},
                                                           {"Databit", u"8"_s},
                                                           {"Stopbit", u"1"_s},
                                                           {"Verify", u"0"_s}}));
    if (command == "QueryDoorAreaList")
        return doorAreas(values);
    if (command == "QueryDoorVideoList") {
        const QString GUID = PUID + QString::fromLatin1(entranceCamera);
        return values["DoorID"] != gate
                   ? Answer::refusal(Failed)
                   : parameters(
                         element("GUIDInfo", {{"GUID", GUID},
                                              {"GUName", fleet.findChannel(GUID)->name},
                                              {"State", QString::number(fleet.state(device).onLine)}}));
    }

    if (command == "QueryAreaInfo") {
        // Nobody asks in the name of another user.
        if (values["User"] != QLatin1String(account.name))
            return Answer::refusal(NoRight);
        return XmlText()
            .open("Defense")
            .element("DefenseID", zone)
            .element("DomainID", domain)
            .close("Defense");
    }
    if (command == "QueryDefenseInfo")
        return values["DefenseID"] == zone ? zoneInfo() : Answer::refusal(Failed);
    if (command == "QueryMap")
        return Answer::plain("0"); // none
    if (command == "GetDefenseState" || command == "SetDefenseState") {
        // A set answers 0 when done, 1 for another zone and 4 without the right; a get answers 1
        // or 0, and -1 for another zone. These stand in the content and not in the code. A guest
        // may still look.
        const bool isSet = command == "SetDefenseState";
        Answer answer = Answer::plain("0");
        if (values["DefenseID"] != zone)
            answer.content = isSet ? "1" : "-1";
        else if (!isSet)
            answer.content = armed ? "1" : "0";
        else if (!mayChange)
            answer.content = "4";
        else
            arm(values.number("setState") == 1);
        answer.name = isSet ? "SetDefensState" : "GetDefensState";
        return answer;
    }
    static const QSet<QByteArray> aboutUnits = {"QueryActionLinkCfg", "GetGUPos", "GetGUType", "GetGUByPass",
                                                "SetGUByPass"};
    if (aboutUnits.contains(command))
        return unitInfo(command, values, mayChange);
    return {};
}

Answer Depot::doorAreas(const Values& values) const
{
    constexpr int areasAlone = 1;
    XmlText list;
    list.open("DoorAreaList")
        .raw(element("DoorAreaInfo", {{"DoorAreaID", doorArea},
                                      {"UpDoorAreaID", QString()},
                                      {"DoorSysID", doorSystem},
                                      {"DoorAreaName", fleet.devices().back().name}}))
        .close("DoorAreaList");
    // QueryType 1 gets the areas alone, other numbers the door as well.
    if (values.number("QueryType") != areasAlone)
        list.open("DoorList")
            .raw(element("DoorInfo", {{"DoorID", gate},
                                      {"DoorAreaID", doorArea},
                                      {"DoorSysID", doorSystem},
                                      {"DoorServerID", doorServer},
                                      {"DoorName", u"入口道闸"_s},
                                      {"DoorIndex", u"1"_s},
                                      {"DoorRight", u"1"_s}}))
            .close("DoorList");
    return list;
}

Answer Depot::zoneInfo() const
{
    // State is armed without regard to the bypass: an armed zone with its input bypassed shows 1
    // for both, while isArmed is false.
    return XmlText()
        .element("DefenseID", zone)
        .element("DefenseName", u"停车场防区"_s)
        .element("DomainID", domain)
        .element("PUID", PUID)
        .element("State", armed)
        .raw(element("GU", {{"GUID", PUID + QString::fromLatin1(inputChannel)},
                            {"ByPass", QString::number(bypassed)}}));
}

Answer Depot::unitInfo(const QByteArray& command, const Values& values, bool mayChange)
{
    const QString GUID = PUID + QString::fromLatin1(inputChannel);
    const bool isKnown = values["DefenseID"] == zone && values["GUID"] == GUID;
    if (command == "QueryActionLinkCfg")
        return isKnown ? Answer(XmlText().raw(
                             element("ActionLink", {{"GUID", PUID + QString::fromLatin1(entranceCamera)},
                                                    {"ActionType", u"1"_s}})))
                       : Answer::refusal(Failed);
    if (command == "SetGUByPass") {
        if (isKnown && mayChange)
            bypassed = values.number("bypass") == 1;
        return Answer::plain(!isKnown ? "1" : mayChange ? "0" : "4");
    }
    if (!isKnown)
        return Answer::plain("-1");
    if (command == "GetGUByPass")
        return Answer::plain(bypassed ? "1" : "0");
    // GetGUType and GetGUPos are all that is left here; the 2 is the kind in 201.
    return Answer::plain(command == "GetGUType" ? "2" : "1");
}

// A command of this kind is settled here even for another device, which is refused and not left to
// the caller. The right comes first, then the device, then whether it is on line.
std::optional<Answer> Depot::command(const QByteArray& command, const Values& values, const Account& account)
{
    const bool isOfZone = command == "VistaCMDArming" || command == "VistaCMDBypass";
    const int operation = operationOf(command);
    if (!isOfZone && operation == 0 && command != "ControlDoor")
        return {};
    constexpr int guest = 3;
    if (account.level == guest)
        return Answer::refusal(NoRight);
    if (values["PUID"] != PUID)
        return Answer::refusal(Failed);
    if (!fleet.state(device).onLine)
        return Answer::refusal(OffLine);
    if (command == "VistaCMDArming") {
        arm(values.number("CMDCode") == 1);
        return Answer();
    }
    if (command == "VistaCMDBypass") {
        if (values.number("Channel") != 1)
            return Answer::refusal(Failed);
        bypassed = true;
        return Answer();
    }
    if (command == "ControlDoor") {
        const bool isGate =
            values["SysID"] == doorSystem && values["ServerID"] == doorServer && values["DoorNo"] == u"1";
        return Answer::refusal(isGate ? operate(values.number("Operate")) : Failed);
    }
    // The lowest bit stands for the gate: a mask of 5 has it, a mask of 2 fails.
    return Answer::refusal(values.number("ChannelMask") & 1 ? operate(operation) : Failed);
}

int Depot::operate(int operation)
{
    switch (operation) {
    case Open:
        return open() ? Done : Blocked;
    case KeepOpen:
    case EndKeepOpen:
        keptOpen = operation == KeepOpen;
        return Done;
    case KeepClosed:
    case EndKeepClosed:
        keptClosed = operation == KeepClosed;
        // Clears the output and the running time, so the barrier does not rise from them once the
        // closing ends. keptOpen stays: after KeepOpen, KeepClosed and EndKeepClosed the barrier
        // is up again.
        outputOn = false;
        openUntil = {};
        return Done;
    default:
        return Failed;
    }
}

bool Depot::open()
{
    constexpr auto openTime = 8s;
    // A second opening starts the time anew and does not add to it: opened at 0 s and 5 s, the
    // barrier is up until 13 s.
    if (!keptClosed)
        openUntil = Clock::now() + openTime;
    return !keptClosed;
}

bool Depot::switchOutput(bool on)
{
    // Switching off succeeds even while the gate is kept closed, and cuts a timed opening short as
    // well; a barrier kept open stays up.
    if (on && keptClosed)
        return false;
    outputOn = on;
    if (!on)
        openUntil = {};
    return true;
}

bool Depot::isBarrierUp() const
{
    return !keptClosed && (keptOpen || outputOn || Clock::now() < openUntil);
}

void Depot::arm(bool on)
{
    armed = on;
    bypassed = false; // good until the next arming
}

// Call it once per event, as it changes alarmed. A beginning is told while the zone is armed; an
// end is told if a beginning was, even if the zone has been disarmed since, and a second end is
// not.
bool Depot::tellsAlarm(int ofDevice, const QByteArray& channel, bool begins)
{
    if (ofDevice != device || channel != inputChannel)
        return true;
    if (begins && !isArmed())
        return false;
    return std::exchange(alarmed, begins) || begins;
}

} // namespace demo
