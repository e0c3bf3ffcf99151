/*
 * Takes the commands that clients send to devices, on connections without a login of their own:
 * the user named in the message must be signed in at the central server from the same address. A
 * command is offered to the script, to the wall and the depot, and then to the upgrades, settings,
 * actions, reports, recordings and locks, and the first that knows it gives the answer. Certain
 * kinds are then noted for the past, failed tries included. Commands that steer a camera get no
 * answer.
 */
#include "demo/central/device_commands.h"

#include "demo/past/file_list.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

void DeviceCommands::received(QTcpSocket* socket, const Message& message)
{
    const QByteArray command = message.command();
    const Values values = message.values();
    DemoReply reply = script.next(command, message.bytes);
    // GetAIRule names a channel instead of a device; a device that is not found is below 0.
    const int device = fleet.find(values[command == "GetAIRule" ? "GUID" : "PUID"]);
    if (reply.silent || wall.neverAnswers(values["PUID"]) || locks.neverAnswers(command, device))
        return;
    const bool isAllowed = central.isSignedIn(values["CUID"], socket->peerAddress());
    const bool isKnown = device >= 0 && isAllowed;
    // Nobody waits for an answer to these.
    if (command == "ControlPTZ" || command == "SetPresetPTZ" || command == "DelPresetPTZ") {
        if (isKnown)
            note(device, command, values, steer(command, device, values));
        return;
    }

    // The wall and the depot come before the check of the device, as they may take a command whose
    // PUID is not in the fleet. The login must hold first, because commandOthers dereferences the
    // user's account.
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
    else if (const auto done = upgrades.command(command, device, values))
        answer = *done;
    else
        answer = this->answer(command, device, message);
    // A scripted answer is noted too: with a code as failed, with a document as done, though the
    // device was not touched. A command left waiting for a device off line is not noted.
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

Answer DeviceCommands::answer(const QByteArray& command, int device, const Message& message)
{
    const Values values = message.values();
    const Account& account = *Queries::findAccount(values["CUID"]);
    if (auto done = settings.answer(command, device, message, account))
        return *done;
    if (auto done = act(command, device, values))
        return *done;
    if (auto report = reports.answer(command, device, values))
        return *report;
    if (command == "GetFileList")
        return recordings(device, values);
    if (command == "RemoteRetCapPic")
        return takeSnapshot(device, values);
    if (const auto done = locks.command(command, device, values, account))
        return *done;
    return Answer::refusal(1);
}

std::optional<Answer> DeviceCommands::act(const QByteArray& command, int device, const Values& values)
{
    static const QByteArrayList actions = {"IoControl", "OperateRemoteControl", "PUMessage", "PUReboot",
                                           "NotifyPULogOut"};
    constexpr int noRight = 4;
    if (!actions.contains(command))
        return {};
    if (!mayActOnDevices(*Queries::findAccount(values["CUID"])))
        return Answer::refusal(noRight);
    if (command == "IoControl" || command == "OperateRemoteControl") {
        // OperateRemoteControl brings the whole GUID and a number, IoControl the parts that
        // channelOf joins and the word TRUE; other words switch off.
        const bool isByGuid = command == "OperateRemoteControl";
        const Channel* output = fleet.findChannel(isByGuid ? values["GUID"] : channelOf(device, values));
        if (!output || output->GUType != 3)
            return Answer::refusal(1);
        const bool isOn = isByGuid ? values.number("bState") != 0 : values["status"] == u"TRUE";
        // That of the depot moves its barrier.
        const bool isDone = fleet.devices()[size_t(device)].isVehicle || depot.switchOutput(isOn);
        // Not done means that the gate is kept closed and the output was to go on; for a vehicle
        // the depot is not asked.
        return isDone ? Answer() : Answer::refusal(1);
    }
    if (command == "PUMessage")
        fleet.state(device).message = values["Message"];
    if (command == "PUReboot")
        alarms.restart(device);
    if (command == "NotifyPULogOut") {
        fleet.state(device).loggedOut = true;
        alarms.raise(device, AlarmTypes::offLine, true, "000");
    }
    return Answer();
}

bool DeviceCommands::steer(const QByteArray& command, int device, const Values& values)
{
    const Channel* camera = fleet.findChannel(channelOf(device, values));
    // The state is checked here because received handles these commands before its own check; the
    // result goes to the note alone, as no answer is sent.
    const bool isDone = camera && camera->HasDome && fleet.state(device).onLine &&
                        rightsOf(*Queries::findAccount(values["CUID"])) & Right::Steer;
    if (isDone)
        domes.command(command, fleet.devices()[size_t(device)].camera(camera->number()), values);
    return isDone;
}

Answer DeviceCommands::recordings(int device, const Values& values)
{
    if (Past::isRecorderBroken(device))
        return Answer::refusal(1);

    constexpr int onlyDays = 2;
    // Bits outside AllRecords fall away before the search; listKind 2 asks for the days alone.
    return fileList(past.recordings(Keeper::Recorder, channelOf(device, values),
                                    fromRequestTime(values["startTime"]), fromRequestTime(values["endTime"]),
                                    values.number("recordType") & AllRecords),
                    values.number("listKind") == onlyDays, values.number("nMaxNum"));
}

Answer DeviceCommands::takeSnapshot(int device, const Values& values)
{
    const Channel* channel = fleet.findChannel(channelOf(device, values));
    if (!channel || !channel->isVideo())
        return Answer::refusal(1);
    // The entry in the past is made first, since photograph takes what addSnapshot returns.
    cameras.photograph(device, *channel, past.addSnapshot(channel->GUID));
    return {};
}

// A guType of 2 and a videoId of 1 become 201 behind the PUID. The kind must be one digit and the
// number at most 99, or note would cut off the front of the channel; device must be a valid index.
QString DeviceCommands::channelOf(int device, const Values& values) const
{
    return fleet.devices()[size_t(device)].PUID +
           u"%1%2"_s.arg(values.number("guType")).arg(values.number("videoId"), 2, 10, QLatin1Char('0'));
}

void DeviceCommands::note(int device, const QByteArray& command, const Values& values, bool isDone)
{
    constexpr int output = 2, snapshot = 4, preset = 8, text = 64, remoteControl = 256;
    constexpr int restarted = 1, changed = 2, upgrade = 3;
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
        // Presets come before the test for Set, since SetPresetPTZ begins with it too and would be
        // noted as a change. Other moves by ControlPTZ fall through to the end and are not noted.
        event.type = preset;
        event.parameter = values[command == "ControlPTZ" ? "param" : "presetIndex"];
    } else if (command == "IoControl") {
        event.type = output;
        event.subtype = values["status"] == u"TRUE" ? 1 : 2;
    } else if (command == "PUMessage") {
        event.type = text;
        event.parameter = values["Message"];
    } else if (command == "PUReboot") {
        event.type = remoteControl;
        event.subtype = restarted;
    } else if (command == "PUUpgrade") {
        event.type = remoteControl;
        event.subtype = upgrade;
    } else if (command.startsWith("Set")) {
        event.type = remoteControl;
        event.subtype = changed;
    } else {
        return;
    }
    // Texts and remote control concern the whole device, written as 000; the rest keep their own
    // channel.
    event.channel = event.type == remoteControl || event.type == text
                        ? QByteArray("000")
                        : channelOf(device, values).last(3).toLatin1();
    past.add(event);
}

} // namespace demo
