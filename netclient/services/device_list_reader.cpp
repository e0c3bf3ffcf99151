#include "netclient/services/device_list_reader.h"

#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

namespace {
/// Hands each child element's name and text to a function.
template <typename Take>
void readChildren(QXmlStreamReader& reader, Take take)
{
    while (reader.readNextStartElement()) {
        const QString name = reader.name().toString();
        take(name, reader.readElementText(QXmlStreamReader::SkipChildElements));
    }
}

void readField(VideoRequest& device, const QString& name, const QString& text)
{
    if (name == "GUID"_L1)
        device.GUID = DeviceId(text);
    else if (name == "GUName"_L1)
        device.GUName = text;
    else if (name == "PUID"_L1)
        device.PUID = DeviceId(text).device();
    else if (name == "PUName"_L1)
        device.PUName = text;
    else if (name == "GUType"_L1)
        device.GUType = ChannelType(text.toInt());
    else if (name == "State"_L1)
        device.State = text.toInt() != 0;
    else if (name == "UserRight"_L1)
        device.UserRight = text.toInt();
    else if (name == "DomainID"_L1)
        device.DomainID = text;
    else if (name == "DomainType"_L1)
        device.DomainType = text.toInt();
    else if (name == "HasDome"_L1)
        device.HasDome = text.toInt() != 0;
    else if (name == "Reserve1"_L1)
        device.Reserve1 = text.toInt();
    else if (name == "WndModeID"_L1)
        device.WndModeID = text;
}

/// The type code is four digits inside the id: hundreds give the group, the rest the category.
void readCategory(VideoRequest& device)
{
    int code = 0;
    for (const QChar digit : device.GUID.text().mid(6, 4)) {
        if (!digit.isDigit())
            break;
        code = code * 10 + digit.digitValue();
    }
    device.PuCategoryGroup = code / 100;
    device.PuCategory = code % 100;
}
} // namespace

Answer<std::vector<DEVICE_NODE>> readDeviceList(const QByteArray& document)
{
    QXmlStreamReader reader(document);
    std::vector<DEVICE_NODE> nodes;
    QString areaName;
    bool judged = false;
    reader.readNextStartElement();
    while (reader.readNextStartElement()) {
        const auto name = reader.name();
        if (name == "GU"_L1) {
            DEVICE_NODE node;
            readChildren(reader, [&node](const QString& field, const QString& text) {
                readField(node.device, field, text);
            });
            node.kind = node.device.GUID.isNode() ? DeviceNodeKind::Device : DeviceNodeKind::Channel;
            node.AreaName = areaName;
            readCategory(node.device);
            nodes.push_back(std::move(node));
        } else if (name == "Area"_L1 || name == "Domain"_L1) {
            DEVICE_NODE node;
            node.kind = name == "Area"_L1 ? DeviceNodeKind::Area : DeviceNodeKind::Domain;
            readChildren(reader, [&node](const QString& field, const QString& text) {
                if (field == "AreaID"_L1)
                    node.AreaID = text;
                else if (field == "AreaName"_L1)
                    node.AreaName = text;
                else if (field == "DomainID"_L1)
                    node.DomainID = text;
                else if (field == "DomainName"_L1)
                    node.DomainName = text;
            });
            nodes.push_back(std::move(node));
        } else if (name == "AreaName"_L1) {
            areaName = reader.readElementText(QXmlStreamReader::SkipChildElements);
        } else if (name == "result"_L1) {
            judged = true;
            if (reader.attributes().value("code"_L1) != "0"_L1)
                return KestriloResult::Failed;
            reader.skipCurrentElement();
        } else {
            reader.skipCurrentElement();
        }
    }
    if (reader.hasError() || !judged)
        return KestriloResult::UnreadableAnswer;
    return nodes;
}
