#include "netclient/devcontrol/display_param.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

namespace {
using Osd = VxPlat_SoleOsdSet_t;
constexpr Field<OsdParam> osdFields[] = {
    {u"PreviewTimeSet", &OsdParam::PreviewTimeSet},
    {u"RecordTimeSet", &OsdParam::RecordTimeSet},
};
constexpr Field<Osd> osdChannelFields[] = {
    {u"Position", &Osd::Position},
    {u"Preview", &Osd::Preview},
    {u"ChnName", &Osd::ChnName},
};

using Cover = VxPlat_SoleVideoCover_t;
constexpr Field<Cover> coverFields[] = {{u"VideoCoverSwitch", &Cover::VideoCoverSwitch}};
constexpr Field<CoverArea> areaFields[] = {
    {u"CoverSwitch", &CoverArea::CoverSwitch},
    {u"x", &CoverArea::x},
    {u"y", &CoverArea::y},
    {u"w", &CoverArea::w},
    {u"h", &CoverArea::h},
};

bool readAreas(const XmlElement& element, Cover& cover)
{
    const XmlElement* list = element.child(u"VideoCoverArea");
    if (!list)
        return false;
    for (size_t i = 0; i < std::min(cover.areas.size(), list->children.size()); ++i) {
        if (!readItem(list->children[i], areaFields, cover.areas[i]))
            return false;
    }
    return true;
}

void addAreas(XmlElement& element, const Cover& cover, const VideoCoverParam&)
{
    XmlElement& list = element.add(u"VideoCoverArea"_s);
    list.setAttribute(u"Num"_s, QString::number(cover.areas.size()));
    for (size_t i = 0; i < cover.areas.size(); ++i) {
        XmlElement& area = list.add(u"ARRAY"_s);
        area.setAttribute(u"Id"_s, QString::number(i));
        addFields(area, areaFields, cover.areas[i]);
    }
}

constexpr ListFamily<OsdParam, Osd> osdFamily{
    .getCommand = "GetOsdSet",
    .setCommand = "SetOsdSet",
    .age = CommandAge::Older,
    .fields = osdFields,
    .items = &OsdParam::channels,
    .number = &Osd::channel,
    .itemFields = osdChannelFields,
    .mayBeEmpty = true,
};
constexpr ListFamily<VideoCoverParam, Cover> coverFamily{
    .getCommand = "GetVideoCoverSet",
    .setCommand = "SetVideoCoverSet",
    .age = CommandAge::Older,
    .items = &VideoCoverParam::channels,
    .number = &Cover::channel,
    .itemFields = coverFields,
    .mayBeEmpty = true,
    .readMore = readAreas,
    .addMore = addAreas,
};
} // namespace

Answer<OsdParam> GetOsdParam(LibInstance& instance, const VideoRequest& device,
                             const std::vector<int>& channels)
{
    return osdFamily.get(instance, device, channels);
}

KestriloResult SetOsdParam(LibInstance& instance, const VideoRequest& device, const OsdParam& param)
{
    return osdFamily.set(instance, device, param);
}

Answer<VideoCoverParam> GetVideoCover(LibInstance& instance, const VideoRequest& device,
                                      const std::vector<int>& channels)
{
    return coverFamily.get(instance, device, channels);
}

KestriloResult SetVideoCover(LibInstance& instance, const VideoRequest& device, const VideoCoverParam& param)
{
    return coverFamily.set(instance, device, param);
}
