#include "netclient/devcontrol/device_control.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

static KestriloResult verdictOf(const Answer<XmlElement>& answer)
{
    return answer ? verdict(*answer) : answer.result;
}

static KestriloResult tell(LibInstance& instance, const VideoRequest& device, QByteArrayView command,
                           const QueryText& values, const QueryText& last = QueryText())
{
    const KestriloResult result =
        verdictOf(AskDevice(instance, withNullGateway(device), command, values, last));
    return result == KestriloResult::NoDeviceAnswer ? KestriloResult::NoAnswer : result;
}

KestriloResult IoControl(LibInstance& instance, const VideoRequest& output, bool on, bool wait)
{
    const QueryText values = QueryText()
                                 .add("PUID", output.PUID.text())
                                 .add("videoId", output.GUID.channelNumber())
                                 .add("status", on ? u"TRUE"_s : u"FALSE"_s)
                                 .add("guType", output.GUID.channelKind());
    return wait ? tell(instance, output, "IoControl", values)
                : sendToDevice(instance, output, "IoControl", values);
}

KestriloResult SetPUMessage(LibInstance& instance, const VideoRequest& device, const QString& message,
                            int purpose)
{
    XmlElement document = deviceDocument(instance, device, "PUMessage");
    document.add(u"DomainID"_s, device.DomainID);
    document.add(u"Message"_s, message);
    document.add(u"Purpose"_s, QString::number(purpose));
    return verdictOf(PostToDevice(instance, device, "PUMessage", document));
}

KestriloResult PUReboot(LibInstance& instance, const VideoRequest& device)
{
    const auto session = libraryOf(instance).session();
    if (!session)
        return KestriloResult::Failed;
    if (device.DomainType == 1 && !QueryCsgRoute(instance, device))
        return KestriloResult::NoGatewayRoute;
    const QueryText query = QueryText()
                                .add("PUID", device.PUID.text())
                                .add("CUID", session->info().user)
                                .add("DomainID", device.DomainID);
    return verdictOf(readDeviceAnswer(exchangeWithDevice(instance, "GET", "PUReboot", query)));
}

KestriloResult NotifyPUOnline(LibInstance& instance, const VideoRequest& device, int mode)
{
    return SessionRequest(instance, "NotifyPuOnline")
        .addUser()
        .add("PUID", device.PUID)
        .add("Mode", mode)
        .ask()
        .result;
}

KestriloResult NotifyPULogOut(LibInstance& instance, const VideoRequest& device)
{
    const QueryText values = QueryText().add("PUID", device.PUID.text());
    return tell(instance, device, "NotifyPULogOut", values, QueryText().add("LogOut", 1));
}
