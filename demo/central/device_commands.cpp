#include "demo/central/device_commands.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

void DeviceCommands::received(QTcpSocket* socket, const Message& message)
{
    const QByteArray command = message.command();
    const Values values = message.values();
    DemoReply reply = script.next(command, message.bytes);
    // Nobody waits for an answer to these.
    if (reply.silent || command == "ControlPTZ" || command == "SetPresetPTZ" || command == "DelPresetPTZ")
        return;

    const int device = fleet.find(values["PUID"]);
    Answer answer;
    if (reply.code != 0)
        answer.code = reply.code;
    else if (reply.document)
        answer.content = *reply.document;
    else if (device < 0 || !central.isSignedIn(values["CUID"], socket->peerAddress()))
        answer.code = 1;
    else if (!fleet.state(device).onLine)
        return; // the device does not answer, and the platform waits with the client
    else
        answer = this->answer(command, device, values);
    Script::send(socket, answer.message(command, message.headers.value("seq").toInt()), reply);
}

Answer DeviceCommands::answer(const QByteArray& command, int device, const Values& values)
{
    if (command == "GetFileList")
        return recordings(values);
    if (command == "RemoteRetCapPic")
        return {};
    if (command == "LkCtrlCMDLock" || command == "LkCtrlCMDUNLock")
        return setLocks(device, values["LockValue"], command == "LkCtrlCMDLock");
    if (command == "GetELockState") {
        return XmlText()
            .element("GUID", fleet.devices()[size_t(device)].channel("400"))
            .raw(lockDetails(fleet, device, 0));
    }
    if (command == "GetELockSet" || command == "SearchELockID")
        return lockSet(device);
    if (command == "SetELockSet") {
        lockSets[device] = {values.all("LockFlag"), values.all("LockId")};
        return {};
    }
    return Answer::refusal(1);
}

/// The device recorded by schedule from six to twenty-two o'clock, a file an hour, and an alarm at noon.
Answer DeviceCommands::recordings(const Values& values) const
{
    const QString format = u"yyyy-MM-dd:HH-mm-ss"_s;
    const QDateTime start = QDateTime::fromString(values["startTime"], format);
    const QDateTime end = QDateTime::fromString(values["endTime"], format);
    const bool onlyDays = values.number("listKind") == 2;
    const int wanted = values.number("recordType");
    int left = values.number("nMaxNum");
    const QDateTime now = QDateTime::currentDateTimeUtc().addSecs(8 * 3600);

    XmlText files;
    for (QDate day = start.date(); start.isValid() && day <= end.date(); day = day.addDays(1)) {
        for (int hour = 6; hour < 22 && left > 0; ++hour) {
            const int type = hour == 12 ? 2 : 1;
            const QDateTime begins(day, QTime(hour, 0));
            if (!(wanted & type) || begins > end || begins.addSecs(3600) <= start ||
                begins.toString(format) > now.toString(format))
                continue;
            files.open("File")
                .element("StartTime", begins.toString(format))
                .element("EndTime", begins.addSecs(3599).toString(format))
                .element("Type", type)
                .element("Flag", 0)
                .close("File");
            --left;
            if (onlyDays)
                break;
        }
    }
    return files;
}

Answer DeviceCommands::setLocks(int device, const QString& chosen, bool sealed)
{
    if (!fleet.devices()[size_t(device)].hasLocks)
        return Answer::refusal(1);
    for (qsizetype i = 0; i < std::min<qsizetype>(chosen.size(), 12); ++i) {
        if (chosen[i] == u'1')
            fleet.state(device).sealed[size_t(i)] = sealed;
    }
    constexpr int lockState = 1648;
    alarms.raise(device, lockState, true, "400");
    return {};
}

Answer DeviceCommands::lockSet(int device) const
{
    const auto [flags, ids] = lockSets.value(
        device, {{u"1"_s, u"1"_s, u"1"_s, u"1"_s}, {u"A10001"_s, u"A10002"_s, u"A10003"_s, u"A10004"_s}});
    XmlText set;
    set.raw("<CH Num=\"12\">");
    for (int i = 0; i < 12; ++i) {
        set.raw("<videoId Id=\"" + QByteArray::number(i) + "\">")
            .element("LockFlag", flags.value(i, u"0"_s))
            .element("LockId", ids.value(i))
            .close("videoId");
    }
    return set.close("CH");
}

} // namespace demo
