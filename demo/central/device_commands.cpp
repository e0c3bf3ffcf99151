#include "demo/central/device_commands.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

void DeviceCommands::received(QTcpSocket* socket, const Message& message)
{
    const QByteArray command = message.command();
    const Values values = message.values();
    DemoReply reply = script.next(command, message.bytes);
    const int device = fleet.find(values["PUID"]);
    if (reply.silent || wall.neverAnswers(values["PUID"]) || locks.neverAnswers(command, device))
        return;
    const bool isAllowed = central.isSignedIn(values["CUID"], socket->peerAddress());
    const bool isKnown = device >= 0 && isAllowed;
    // Nobody waits for an answer to these.
    if (command == "ControlPTZ" || command == "SetPresetPTZ" || command == "DelPresetPTZ") {
        if (isKnown)
            note(device, command, values, fleet.state(device).onLine);
        return;
    }

    Answer answer;
    if (reply.code != 0)
        answer.code = reply.code;
    else if (reply.document)
        answer.content = *reply.document;
    else if (const auto done = isAllowed ? commandOthers(command, values) : std::nullopt)
        answer = *done;
    else if (!isKnown)
        answer.code = 1;
    else if (!fleet.state(device).onLine)
        return; // the device does not answer, and the platform waits with the client
    else
        answer = this->answer(command, device, values);
    if (isKnown)
        note(device, command, values, answer.code == 0);
    Script::send(socket, answer.message(command, message.headers.value("seq").toInt()), reply);
}

std::optional<Answer> DeviceCommands::commandOthers(const QByteArray& command, const Values& values)
{
    const Account& account = *Queries::findAccount(values["CUID"]);
    auto done = wall.command(command, values, account);
    return done ? done : depot.command(command, values, account);
}

Answer DeviceCommands::answer(const QByteArray& command, int device, const Values& values)
{
    if (command == "GetFileList")
        return recordings(device, values);
    if (command == "RemoteRetCapPic")
        return takeSnapshot(device, values);
    if (command == "IoControl") {
        const Channel* output = fleet.findChannel(channelOf(device, values));
        if (!output || output->GUType != 3)
            return Answer::refusal(1);
        if (!fleet.devices()[size_t(device)].isVehicle && values["status"] == u"TRUE")
            depot.open(); // its one output is the barrier
        return {};
    }
    if (const auto done = locks.command(command, device, values, *Queries::findAccount(values["CUID"])))
        return *done;
    return Answer::refusal(1);
}

Answer DeviceCommands::recordings(int device, const Values& values)
{
    if (Past::isRecorderBroken(device))
        return Answer::refusal(1);

    constexpr int onlyDays = 2;
    const bool wantsDays = values.number("listKind") == onlyDays;
    int left = values.number("nMaxNum");
    QString lastDay;
    XmlText files;
    for (const Recording& piece :
         past.recordings(Keeper::Recorder, channelOf(device, values), fromRequestTime(values["startTime"]),
                         fromRequestTime(values["endTime"]), values.number("recordType") & AllRecords)) {
        const QString start = toRequestTime(piece.start), day = start.first(10);
        if (wantsDays && day == lastDay)
            continue;
        lastDay = day;
        if (left-- <= 0)
            break;
        files.open("File")
            .element("StartTime", start)
            .element("EndTime", toRequestTime(piece.end))
            .element("Type", piece.type)
            .element("Flag", 0)
            .close("File");
    }
    return files;
}

Answer DeviceCommands::takeSnapshot(int device, const Values& values)
{
    const Channel* channel = fleet.findChannel(channelOf(device, values));
    if (!channel || !channel->isVideo())
        return Answer::refusal(1);
    past.addSnapshot(channel->GUID);
    return {};
}

QString DeviceCommands::channelOf(int device, const Values& values) const
{
    return fleet.devices()[size_t(device)].PUID +
           u"%1%2"_s.arg(values.number("guType")).arg(values.number("videoId"), 2, 10, QLatin1Char('0'));
}

void DeviceCommands::note(int device, const QByteArray& command, const Values& values, bool isDone)
{
    constexpr int output = 2, snapshot = 4, preset = 8, remoteControl = 256, settings = 2;
    ActionEvent event;
    event.time = QDateTime::currentSecsSinceEpoch();
    event.user = values["CUID"];
    event.device = device;
    event.isDone = isDone;
    const bool isPreset =
        command.endsWith("PresetPTZ") || (command == "ControlPTZ" && values["cmd"] == u"GOTO_PRESET");
    if (command == "RemoteRetCapPic") {
        event.type = snapshot;
    } else if (isPreset) {
        event.type = preset;
        event.parameter = values[command == "ControlPTZ" ? "param" : "presetIndex"];
    } else if (command == "IoControl") {
        event.type = output;
        event.subtype = values["status"] == u"TRUE" ? 1 : 2;
    } else if (command.startsWith("Set")) {
        event.type = remoteControl;
        event.subtype = settings;
    } else {
        return;
    }
    event.channel =
        event.type == remoteControl ? QByteArray("000") : channelOf(device, values).last(3).toLatin1();
    past.add(event);
}

} // namespace demo
