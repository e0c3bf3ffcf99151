#include "netclient/services/device_list_reader.h"

#include "support/base/xml.h"

namespace {
/// Several times what the largest answer holds; empty elements would take a hundred times their length.
constexpr size_t mostNodes = 500'000;

/// The channels of a device repeat most of its texts: they share one copy.
class SharedText
{
public:
    QString of(QByteArrayView text)
    {
        if (text != last) {
            last = text.toByteArray();
            shared = QString::fromUtf8(text);
        }
        return shared;
    }

private:
    QByteArray last;
    QString shared;
};

struct SharedTexts
{
    SharedText DomainID;
    SharedText PUName;
    SharedText GUName;
    SharedText WndModeID;
};

void readField(VideoRequest& device, QByteArrayView name, QByteArrayView text, SharedTexts& texts)
{
    if (name == "GUID")
        device.GUID = DeviceId(text);
    else if (name == "GUName")
        device.GUName = texts.GUName.of(text);
    else if (name == "PUID")
        device.PUID = DeviceId(text).device();
    else if (name == "PUName")
        device.PUName = texts.PUName.of(text);
    else if (name == "GUType")
        device.GUType = ChannelType(text.toInt());
    else if (name == "State")
        device.State = text.toInt() != 0;
    else if (name == "UserRight")
        device.UserRight = text.toInt();
    else if (name == "DomainID")
        device.DomainID = texts.DomainID.of(text);
    else if (name == "DomainType")
        device.DomainType = text.toInt();
    else if (name == "HasDome")
        device.HasDome = text.toInt() != 0;
    else if (name == "Reserve1")
        device.Reserve1 = text.toInt();
    else if (name == "WndModeID")
        device.WndModeID = texts.WndModeID.of(text);
}

void readField(DEVICE_NODE& node, QByteArrayView name, QByteArrayView text)
{
    if (name == "AreaID")
        node.AreaID = QString::fromUtf8(text);
    else if (name == "AreaName")
        node.AreaName = QString::fromUtf8(text);
    else if (name == "DomainID")
        node.DomainID = QString::fromUtf8(text);
    else if (name == "DomainName")
        node.DomainName = QString::fromUtf8(text);
}

/// Hands the name and text of each child of the element that has just started to a function.
template <typename Take>
void readChildren(XmlReader& reader, Take take)
{
    for (auto piece = reader.next(); piece != XmlReader::End && piece != XmlReader::Finished;
         piece = reader.next()) {
        if (piece != XmlReader::Start)
            continue;
        const QByteArrayView name = reader.name();
        take(name, reader.readText());
    }
}

/// The type code is four digits inside the id: hundreds give the group, the rest the category.
void readCategory(VideoRequest& device)
{
    int code = 0;
    for (const char digit : device.GUID.bytes().sliced(6, 4)) {
        if (digit < '0' || digit > '9')
            break;
        code = code * 10 + digit - '0';
    }
    device.PuCategoryGroup = code / 100;
    device.PuCategory = code % 100;
}
} // namespace

Answer<std::vector<DEVICE_NODE>> readDeviceList(const QByteArray& document)
{
    XmlReader reader(document);
    std::vector<DEVICE_NODE> nodes;
    SharedTexts texts;
    QString areaName;
    bool judged = false;
    reader.next(); // the root
    for (auto piece = reader.next(); piece != XmlReader::Finished; piece = reader.next()) {
        if (piece != XmlReader::Start)
            continue;
        if (nodes.size() >= mostNodes)
            return KestriloResult::UnreadableAnswer;
        const QByteArrayView name = reader.name();
        if (name == "GU") {
            DEVICE_NODE& node = nodes.emplace_back();
            readChildren(reader, [&](QByteArrayView field, QByteArrayView text) {
                readField(node.device, field, text, texts);
            });
            node.kind = node.device.GUID.isNode() ? DeviceNodeKind::Device : DeviceNodeKind::Channel;
            node.AreaName = areaName;
            readCategory(node.device);
        } else if (name == "Area" || name == "Domain") {
            DEVICE_NODE& node = nodes.emplace_back();
            node.kind = name == "Area" ? DeviceNodeKind::Area : DeviceNodeKind::Domain;
            readChildren(reader,
                         [&](QByteArrayView field, QByteArrayView text) { readField(node, field, text); });
        } else if (name == "AreaName") {
            areaName = QString::fromUtf8(reader.readText());
        } else if (name == "result") {
            judged = true;
            for (const auto& [attribute, value] : reader.attributes()) {
                if (attribute == QLatin1StringView("code") && value != QLatin1StringView("0"))
                    return KestriloResult::Failed;
            }
            reader.skip();
        } else {
            reader.skip();
        }
    }
    if (!reader.error().isEmpty() || !judged)
        return KestriloResult::UnreadableAnswer;
    return nodes;
}
