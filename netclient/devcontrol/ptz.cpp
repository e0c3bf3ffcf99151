#include "netclient/devcontrol/ptz.h"

#include "netclient/session/device_command.h"

using namespace Qt::StringLiterals;

KestriloResult DomeControl(LibInstance& instance, const PtzControlRequest& request)
{
    const VideoRequest& channel = request.channel;
    const int number = channel.GUID.channelNumber();
    const int kind = channel.GUID.channelKind();
    QueryText values;
    values.add("PUID", channel.PUID.text()).add("videoId", number);
    if (request.command == "ControlPTZ"_L1) {
        values.add("ptzlevel", channel.Reserve1).add("ptzId", number).add("speed", request.speed);
        values.add("cmd", request.cmd).add("param", request.param).add("guType", kind);
    } else if (request.command == "SetPresetPTZ"_L1 || request.command == "DelPresetPTZ"_L1) {
        values.add("ptzId", number).add("presetIndex", request.param).add("guType", kind);
    } else {
        return KestriloResult::Failed;
    }
    return sendToDevice(instance, channel, request.command.toLatin1(), values);
}

KestriloResult DomeCtrlRequest(LibInstance& instance, const QString& DomainID, const DeviceId& GUID)
{
    return SessionRequest(instance, "DomeCtrlQuery")
        .addUser()
        .add("GUID", GUID)
        .add("DomainID", DomainID)
        .fetch()
        .result;
}
