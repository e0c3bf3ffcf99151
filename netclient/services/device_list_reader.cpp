#include "netclient/services/device_list_reader.h"

#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

namespace {
/// A child element: its name and, read into one buffer for all, its text.
class ChildReader
{
public:
    explicit ChildReader(QXmlStreamReader& reader) : reader(reader) {}

    bool next()
    {
        if (!reader.readNextStartElement())
            return false;
        name.resize(0);
        name.append(reader.name());
        text.resize(0);
        while (reader.readNext() != QXmlStreamReader::EndElement && !reader.hasError()) {
            if (reader.isCharacters())
                text.append(reader.text());
            else if (reader.isStartElement())
                reader.skipCurrentElement();
        }
        return !reader.hasError();
    }

    QString name;
    QString text;

private:
    QXmlStreamReader& reader;
};

/// The channels of a device repeat most of its texts: they share one copy.
void take(QString& field, QString& last, const QString& text)
{
    if (last != text)
        last = QString(text.constData(), text.size());
    field = last;
}

struct Repeated
{
    QString DomainID;
    QString PUName;
    QString GUName;
};

void readField(VideoRequest& device, const ChildReader& child, Repeated& last)
{
    const QString& name = child.name;
    const QString& text = child.text;
    if (name == "GUID"_L1)
        device.GUID = DeviceId(text);
    else if (name == "GUName"_L1)
        take(device.GUName, last.GUName, text);
    else if (name == "PUID"_L1)
        device.PUID = DeviceId(text).device();
    else if (name == "PUName"_L1)
        take(device.PUName, last.PUName, text);
    else if (name == "GUType"_L1)
        device.GUType = ChannelType(text.toInt());
    else if (name == "State"_L1)
        device.State = text.toInt() != 0;
    else if (name == "UserRight"_L1)
        device.UserRight = text.toInt();
    else if (name == "DomainID"_L1)
        take(device.DomainID, last.DomainID, text);
    else if (name == "DomainType"_L1)
        device.DomainType = text.toInt();
    else if (name == "HasDome"_L1)
        device.HasDome = text.toInt() != 0;
    else if (name == "Reserve1"_L1)
        device.Reserve1 = text.toInt();
    else if (name == "WndModeID"_L1)
        device.WndModeID = QString(text.constData(), text.size());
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
    QXmlStreamReader reader(document);
    ChildReader child(reader);
    Repeated last;
    std::vector<DEVICE_NODE> nodes;
    QString areaName;
    bool judged = false;
    reader.readNextStartElement();
    while (reader.readNextStartElement()) {
        const auto name = reader.name();
        if (name == "GU"_L1) {
            DEVICE_NODE& node = nodes.emplace_back();
            while (child.next())
                readField(node.device, child, last);
            node.kind = node.device.GUID.isNode() ? DeviceNodeKind::Device : DeviceNodeKind::Channel;
            node.AreaName = areaName;
            readCategory(node.device);
        } else if (name == "Area"_L1 || name == "Domain"_L1) {
            DEVICE_NODE& node = nodes.emplace_back();
            node.kind = name == "Area"_L1 ? DeviceNodeKind::Area : DeviceNodeKind::Domain;
            while (child.next()) {
                const QString text(child.text.constData(), child.text.size());
                if (child.name == "AreaID"_L1)
                    node.AreaID = text;
                else if (child.name == "AreaName"_L1)
                    node.AreaName = text;
                else if (child.name == "DomainID"_L1)
                    node.DomainID = text;
                else if (child.name == "DomainName"_L1)
                    node.DomainName = text;
            }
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
