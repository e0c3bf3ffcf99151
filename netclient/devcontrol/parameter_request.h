#pragma once

#include "netclient/devcontrol/parameter_fields.h"
#include "netclient/session/device_command.h"

/// Commands of two ages, which differ on the wire and in what they tell of a failure.
enum class CommandAge
{
    Older, ///< the device before the channels; tells a silent device from a refusal
    Newer  ///< the channels, if any, before the device; every failure is Failed
};

/// Runs a request to a device when those before it are done.
template <typename Request>
auto inTurn(LibInstance& instance, const VideoRequest& device, Request request) -> decltype(request())
{
    Library& library = libraryOf(instance);
    const Call call({&library.calls});
    const DeviceTurn turn(library.deviceTurns, device.PUID, call);
    if (!turn)
        return KestriloResult::NoDeviceAnswer;
    return request();
}

/// The channels of a device in a request: bit n for channel n.
int channelMask(const std::vector<int>& channels);

/// For commands that say "NULL" for no gateway on other platforms, too; settings say nothing there.
VideoRequest withNullGateway(VideoRequest device);

/// An answer whose verdict, if it has one, is bad.
bool isRefusal(const XmlElement& answer);
/// Asks a device in turn. An answer that says that it failed is a failure.
Answer<XmlElement> askInTurn(LibInstance& instance, const VideoRequest& device, QByteArrayView command,
                             const QueryText& values);
/// The same for the settings of a device.
Answer<XmlElement> askParameters(LibInstance& instance, const VideoRequest& device, QByteArrayView command,
                                 CommandAge age, std::optional<int> mask = {});

/// A device's settings on their way: first those that it has once, then its channels.
class ParameterPost
{
public:
    ParameterPost(LibInstance& instance, const VideoRequest& device, QByteArrayView command);
    /// For the few whose document names another command than the one that it is sent to.
    ParameterPost(LibInstance& instance, const VideoRequest& device, QByteArrayView command,
                  QByteArrayView named);

    XmlElement& parameters() { return document.children.back(); }
    /// Sends them in turn.
    KestriloResult send();

private:
    LibInstance& instance;
    const VideoRequest& device;
    const QByteArrayView command;
    XmlElement document;
};

/// Settings that a device has once.
template <typename Record, size_t count>
Answer<Record> getRecord(LibInstance& instance, const VideoRequest& device, QByteArrayView command,
                         CommandAge age, const Field<Record> (&fields)[count])
{
    const Answer<XmlElement> answer = askParameters(instance, device, command, age);
    if (!answer)
        return answer.result;
    Record record;
    if (!readFields(*answer, fields, record))
        return KestriloResult::Failed;
    return record;
}
template <typename Record>
KestriloResult setRecord(LibInstance& instance, const VideoRequest& device, QByteArrayView command,
                         Fields<Record> fields, const Record& record)
{
    ParameterPost post(instance, device, command);
    addFields(post.parameters(), fields, record);
    return post.send();
}

/// Settings of which a device has a list, and perhaps some that it has once.
template <typename Param, typename Item>
struct ListFamily
{
    QByteArrayView getCommand{};
    QByteArrayView setCommand{};
    CommandAge age = CommandAge::Newer;
    std::span<const Field<Param>> fields{}; ///< what the device has once
    std::vector<Item> Param::*items = nullptr;
    int Item::*number = nullptr;
    std::span<const Field<Item>> itemFields{};
    bool mayBeEmpty = false;
    /// What an item has beyond its plain values; false when the answer lacks it.
    bool (*readMore)(const XmlElement& element, Item& item) = nullptr;
    void (*addMore)(XmlElement& element, const Item& item, const Param& param) = nullptr;

    /// Takes the items in the order of the answer; of those asked for, if any are named, no others.
    Answer<Param> get(LibInstance& instance, const VideoRequest& device, int mask,
                      const std::vector<int>* asked = nullptr) const
    {
        const Answer<XmlElement> answer = askParameters(instance, device, getCommand, age, mask);
        if (!answer)
            return answer.result;
        Param param;
        const XmlElement* list = answer->find(u"CH");
        if (!readFields(*answer, fields, param) || !(mayBeEmpty || (list && !list->children.empty())))
            return KestriloResult::Failed;
        if (!list)
            return param;
        for (const XmlElement& element : list->children) {
            Item item;
            const QString id = element.attribute(u"Id");
            if (!id.isEmpty() && !readValue(id, item.*number, NumberRule::Exact))
                return KestriloResult::Failed;
            if (asked && std::ranges::find(*asked, item.*number) == asked->end())
                continue;
            if (!readItem(element, itemFields, item) || (readMore && !readMore(element, item)))
                return KestriloResult::Failed;
            put(param.*items, std::move(item));
        }
        return param;
    }
    /// For the cameras of a device.
    Answer<Param> get(LibInstance& instance, const VideoRequest& device,
                      const std::vector<int>& channels) const
    {
        return get(instance, device, channelMask(channels), &channels);
    }

    KestriloResult set(LibInstance& instance, const VideoRequest& device, const Param& param) const
    {
        ParameterPost post(instance, device, setCommand);
        addFields(post.parameters(), fields, param);
        XmlElement& list = post.parameters().add(QStringLiteral("CH"));
        list.setAttribute(QStringLiteral("Num"), QString::number((param.*items).size()));
        for (const Item& item : param.*items) {
            XmlElement& element = list.add(QStringLiteral("videoId"));
            element.setAttribute(QStringLiteral("Id"), QString::number(item.*number));
            addFields(element, itemFields, item);
            if (addMore)
                addMore(element, item, param);
        }
        return post.send();
    }

private:
    /// What is told twice counts as told last.
    void put(std::vector<Item>& all, Item item) const
    {
        const auto earlier = std::ranges::find(all, item.*number, number);
        if (earlier != all.end())
            *earlier = std::move(item);
        else
            all.push_back(std::move(item));
    }
};
