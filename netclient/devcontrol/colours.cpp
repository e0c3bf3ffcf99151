#include "netclient/devcontrol/colours.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

namespace {
using Colours = VxPlat_SoleColorSet_t;
constexpr Field<Colours> fields[] = {
    {u"Brightness", &Colours::Brightness},
    {u"Chroma", &Colours::Chroma},
    {u"contrast", &Colours::contrast},
    {u"saturation", &Colours::saturation},
};
} // namespace

Answer<VxPlat_SoleColorSet_t> GetColorParam(LibInstance& instance, const VideoRequest& camera)
{
    const int number = camera.GUID.channelNumber();
    const Answer<XmlElement> answer =
        askParameters(instance, camera, "GetColorSet", CommandAge::Older, channelMask({number}));
    if (!answer)
        return answer.result;
    const XmlElement* channels = answer->find(u"CH");
    if (!channels)
        return KestriloResult::Failed;
    const auto channel = std::ranges::find_if(channels->children, [number](const XmlElement& element) {
        return element.attribute(u"Id").toInt() == number;
    });
    Colours colours{0, 0, 0, 0};
    if (channel == channels->children.end() || !readItem(*channel, fields, colours))
        return KestriloResult::Failed;
    return colours;
}

KestriloResult SetColorParam(LibInstance& instance, const VideoRequest& camera,
                             const VxPlat_SoleColorSet_t& colours)
{
    ParameterPost post(instance, camera, "SetColorSet");
    XmlElement& channels = post.parameters().add(u"CH"_s);
    channels.setAttribute(u"Num"_s, u"1"_s);
    XmlElement& channel = channels.add(u"videoId"_s);
    channel.setAttribute(u"Id"_s, QString::number(camera.GUID.channelNumber()));
    addFields(channel, fields, colours);
    return post.send();
}
