#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

ByteAddress ByteAddress::read(const QString& text)
{
    ByteAddress address;
    const QStringList parts = text.split(u'.');
    for (qsizetype i = 0; i < std::min<qsizetype>(parts.size(), 4); ++i)
        readValue(parts[i], address.numbers[size_t(i)], NumberRule::Lenient);
    return address;
}

QString ByteAddress::text() const
{
    return u"%1.%2.%3.%4"_s.arg(numbers[0]).arg(numbers[1]).arg(numbers[2]).arg(numbers[3]);
}

bool readAlarmOutputs(const XmlElement& element, AlarmOutputs& outputs)
{
    const XmlElement* list = element.child(u"AlarmOutManager");
    if (!list)
        return false;
    for (size_t i = 0; i < std::min(outputs.size(), list->children.size()); ++i)
        readValue(list->children[i].text, outputs[i], NumberRule::Lenient);
    return true;
}

void addAlarmOutputs(XmlElement& element, const AlarmOutputs& outputs, int count)
{
    XmlElement& list = element.add(u"AlarmOutManager"_s);
    for (int i = 0; i < std::min(count, int(outputs.size())); ++i)
        list.add(u"ARRAY"_s, QString::number(outputs[size_t(i)])).setAttribute(u"Id"_s, QString::number(i));
}

int channelMask(const std::vector<int>& channels)
{
    quint32 mask = 0;
    for (const int channel : channels) {
        if (channel >= 0 && channel < 32)
            mask |= 1U << channel;
    }
    return int(mask);
}

VideoRequest withNullGateway(VideoRequest device)
{
    if (device.DomainType != 1)
        device.DomainType = 0;
    return device;
}

bool isRefusal(const XmlElement& answer)
{
    const XmlElement* result = answer.find(u"result");
    const QString code = result ? result->attribute(u"code") : QString();
    return !code.isEmpty() && code != "0"_L1;
}

Answer<XmlElement> askInTurn(LibInstance& instance, const VideoRequest& device, QByteArrayView command,
                             const QueryText& values)
{
    Answer<XmlElement> answer =
        inTurn(instance, device, [&] { return AskDevice(instance, device, command, values); });
    return answer && isRefusal(*answer) ? KestriloResult::Failed : answer;
}

Answer<XmlElement> askParameters(LibInstance& instance, const VideoRequest& device, QByteArrayView command,
                                 CommandAge age, std::optional<int> mask)
{
    QueryText values;
    if (age == CommandAge::Newer && mask && *mask != 0)
        values.add("ChannelMask", *mask);
    values.add("PUID", device.PUID.text());
    if (age == CommandAge::Older && mask)
        values.add("ChannelMask", *mask);
    Answer<XmlElement> answer = askInTurn(instance, device, command, values);
    return answer || age == CommandAge::Older ? answer : KestriloResult::Failed;
}

ParameterPost::ParameterPost(LibInstance& instance, const VideoRequest& device, QByteArrayView command)
    : ParameterPost(instance, device, command, command)
{
}

ParameterPost::ParameterPost(LibInstance& instance, const VideoRequest& device, QByteArrayView command,
                             QByteArrayView named)
    : instance(instance), device(device), command(command), document(deviceDocument(instance, device, named))
{
    document.add(u"parameters"_s);
}

KestriloResult ParameterPost::send()
{
    return inTurn(instance, device,
                  [this] { return PostDeviceCommand(instance, device, command, document); });
}
