#include "netclient/devcontrol/upgrade.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

namespace {
/// A text of the answer for each name; nothing when one is missing or the device refuses.
Answer<std::vector<QString>> askTexts(LibInstance& instance, const VideoRequest& device,
                                      QByteArrayView command, const QueryText& values,
                                      std::initializer_list<QStringView> names)
{
    constexpr qsizetype longest = 31;
    const Answer<XmlElement> answer = askInTurn(instance, withNullGateway(device), command, values);
    if (!answer)
        return answer.result;
    std::vector<QString> texts;
    for (const QStringView name : names) {
        const XmlElement* element = answer->find(name);
        if (!element)
            return KestriloResult::Failed;
        texts.push_back(element->text.left(longest));
    }
    return texts;
}
} // namespace

Answer<PuVersionInfo_t> GetPuVersionInfo(LibInstance& instance, const VideoRequest& device)
{
    const QueryText values = QueryText()
                                 .add("PUID", device.PUID.text())
                                 .add("videoId", device.GUID.channelNumber())
                                 .add("guType", device.GUID.channelKind());
    const auto texts = askTexts(instance, device, "GetPuVersionInfo", values,
                                {u"version_number", u"version_author", u"version_date"});
    if (!texts)
        return texts.result;
    return PuVersionInfo_t{texts->at(0), texts->at(1), texts->at(2)};
}

Answer<PuUpgradeQuery_t> GetPuUpgradeInfo(LibInstance& instance, const VideoRequest& device)
{
    const auto texts =
        askTexts(instance, device, "GetPuUpgradeInfo", QueryText().add("PUID", device.PUID.text()),
                 {u"SoftVer", u"DeviceType", u"PacketType", u"UpgradeState"});
    if (!texts)
        return texts.result;
    return PuUpgradeQuery_t{texts->at(0), texts->at(1), texts->at(2), texts->at(3).toInt()};
}

KestriloResult SetPuUpgrade(LibInstance& instance, const VideoRequest& device, const QString& filePath,
                            const std::function<bool()>& maySend)
{
    XmlElement document = deviceDocument(instance, device, "PUUpgrade");
    document.add(u"DomainID"_s, device.DomainID);
    document.add(u"FilePath"_s, filePath);
    const Answer<XmlElement> answer = inTurn(
        instance, device, [&] { return PostToDevice(instance, device, "PUUpgrade", document, maySend); });
    if (!answer)
        return answer.result;
    const XmlElement* result = answer->find(u"result");
    if (!result)
        return KestriloResult::Failed;
    return result->text == "OK"_L1 ? KestriloResult::Ok : KestriloResult::RefusedByDevice;
}
