#include "netclient/services/devices.h"

#include "netclient/services/device_list_reader.h"
#include "netclient/session/push_reader.h"
#include "netclient/session/request.h"

using namespace Qt::StringLiterals;

Answer<std::vector<DEVICE_NODE>> GetDeviceList(LibInstance& instance, const QString& parentId,
                                               DeviceNodeKind parent)
{
    SessionRequest request(instance, "DeviceListReq");
    request.addUser();
    if (!parentId.isEmpty())
        request.add(parent == DeviceNodeKind::Area ? "AreaID" : "DomainID", parentId);
    const Answer<QByteArray> body = request.fetch();
    if (!body)
        return body.result;
    return readDeviceList(*body);
}

Answer<std::vector<PuGpsInfo_t>> GetEndGpsInfo(LibInstance& instance, const std::vector<DeviceId>& devices)
{
    constexpr size_t mostInOneRequest = 20;
    constexpr int mostSilences = 3; // or a platform that answers none would keep the caller for hours
    const Call call({&libraryOf(instance).calls}); // who cancels means the whole question
    std::vector<PuGpsInfo_t> positions;
    KestriloResult failure = KestriloResult::Ok;
    int silences = 0;
    for (size_t first = 0; first < devices.size() && silences < mostSilences; first += mostInOneRequest) {
        QStringList ids;
        for (size_t i = first; i < std::min(first + mostInOneRequest, devices.size()); ++i)
            ids << devices[i].channel(DeviceId::Position).text();
        const Answer<XmlElement> answer =
            SessionRequest(instance, "GetEndGpsInfo").addUser().add("GUID", ids.join(u',')).ask();
        if (call.end().isSet())
            return KestriloResult::NoAnswer;
        if (!answer) {
            failure = answer.result;
            silences += failure == KestriloResult::NoAnswer;
            continue;
        }
        for (PuGpsInfo_t& position : readPositions(*answer))
            positions.push_back(std::move(position));
    }
    if (positions.empty() && failure != KestriloResult::Ok)
        return failure;
    return positions;
}

Answer<QString> QueryGuidRemark(LibInstance& instance, const VideoRequest& device)
{
    const Answer<XmlElement> answer =
        SessionRequest(instance, "QueryGuidRemark").addUser().add("GUID", device.GUID).ask();
    if (!answer)
        return answer.result;
    // XML readers turn line ends into a plain line feed.
    return answer->childText(u"Remark").remove(u'\r').replace(u'\n', "\r\n"_L1);
}

Answer<QString> GetFtpIP(LibInstance& instance, const VideoRequest& device)
{
    const Answer<XmlElement> answer =
        SessionRequest(instance, "GetPURegCMUInfo").addUser().add("PUID", device.PUID).ask();
    if (!answer)
        return answer.result;
    return answer->childText(u"CMUIP");
}
