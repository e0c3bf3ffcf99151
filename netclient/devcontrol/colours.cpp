#include "netclient/devcontrol/colours.h"

#include "netclient/session/device_command.h"

using namespace Qt::StringLiterals;

namespace {
struct Value
{
    QString name;
    quint8 VxPlat_SoleColorSet_t::*field;
};
/// In the order in which devices expect them.
const std::initializer_list<Value>& values()
{
    static const std::initializer_list<Value> all{{u"Brightness"_s, &VxPlat_SoleColorSet_t::Brightness},
                                                  {u"Chroma"_s, &VxPlat_SoleColorSet_t::Chroma},
                                                  {u"contrast"_s, &VxPlat_SoleColorSet_t::contrast},
                                                  {u"saturation"_s, &VxPlat_SoleColorSet_t::saturation}};
    return all;
}
} // namespace

Answer<VxPlat_SoleColorSet_t> GetColorParam(LibInstance& instance, const VideoRequest& camera)
{
    const int number = camera.GUID.channelNumber();
    constexpr int highest = 31; // a bit of the mask
    if (number > highest)
        return KestriloResult::Failed;
    const QueryText query =
        QueryText().add("PUID", camera.PUID.text()).add("ChannelMask", qint64(1) << number);
    const Answer<XmlElement> answer = AskDevice(instance, camera, "GetColorSet", query);
    if (!answer)
        return answer.result;
    const XmlElement* channels = answer->find(u"CH");
    if (!channels)
        return KestriloResult::Failed;
    const auto channel = std::ranges::find_if(channels->children, [number](const XmlElement& element) {
        return element.attribute(u"Id").toInt() == number;
    });
    if (channel == channels->children.end())
        return KestriloResult::Failed;

    VxPlat_SoleColorSet_t colours;
    for (const Value& value : values()) {
        bool isNumber = true;
        const XmlElement* element = channel->child(value.name);
        const int level = element ? element->text.toInt(&isNumber) : 0;
        if (!isNumber || level < 0 || level > 255)
            return KestriloResult::Failed;
        colours.*value.field = quint8(level);
    }
    return colours;
}

KestriloResult SetColorParam(LibInstance& instance, const VideoRequest& camera,
                             const VxPlat_SoleColorSet_t& colours)
{
    XmlElement document = deviceDocument(instance, camera, "SetColorSet");
    XmlElement& channels = document.add(u"parameters"_s).add(u"CH"_s);
    channels.setAttribute(u"Num"_s, u"1"_s);
    XmlElement& channel = channels.add(u"videoId"_s);
    channel.setAttribute(u"Id"_s, QString::number(camera.GUID.channelNumber()));
    for (const Value& value : values())
        channel.add(value.name, QString::number(colours.*value.field));
    return PostDeviceCommand(instance, camera, "SetColorSet", document);
}
