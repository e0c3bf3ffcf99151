#pragma once

#include <numeric>

#include "program/devconfig/device_page.h"

class QComboBox;

/// The choice among items of one kind, and the button that copies one to others.
class ItemChoice : public QObject
{
    Q_OBJECT

public:
    /// They stand in the next row of the form; without a text there is no button.
    ItemChoice(ValueForm& form, quint32 label, quint32 copyText);

    /// The chosen one stays as far as there are as many.
    void setNames(const QStringList& names);
    /// The item that is shown.
    int index() const { return shown; }
    void setIndex(int index);

signals:
    /// The operator wants to see another item. It is shown from setIndex() on.
    void chosen(int index);
    /// The item that is shown is not among them.
    void copyWanted(const std::vector<int>& to);

private:
    void askWhereTo();

    QComboBox* box;
    QPushButton* button = nullptr;
    int shown = 0;
};

/// A page for settings that a device has for each of several items: cameras, alarm inputs, events. One item
/// is shown at a time.
template <typename Param, typename Item>
class ItemPage : public ParamPage<Param>
{
public:
    void ReloadTexts() override
    {
        ParamPage<Param>::ReloadTexts();
        if (!places.empty())
            choice->setNames(names());
    }

protected:
    using Get = typename ParamPage<Param>::Get;
    using Set = typename ParamPage<Param>::Set;

    ItemPage(CDunmarrowApp& app, quint32 title, Get get, Set set, std::vector<Item> Param::*items)
        : ParamPage<Param>(app, title, std::move(get), std::move(set)), items(items)
    {
    }

    /// Adds the row in which the operator chooses an item and, if that has a text, copies it to others.
    void addItems(quint32 label, quint32 copyText = 0)
    {
        choice = new ItemChoice(this->form, label, copyText);
        choice->setParent(this);
        QObject::connect(choice, &ItemChoice::chosen, this, [this](int index) {
            this->takeValues();
            choice->setIndex(index);
            this->showValues();
        });
        QObject::connect(choice, &ItemChoice::copyWanted, this, [this](const std::vector<int>& to) {
            this->takeValues();
            for (const int index : to) {
                for (const auto& copy : copies)
                    copy(shownItem(), itemAt(index));
            }
        });
    }

    /// A field of the item that is shown, for a row of the form. It is copied with the item.
    template <typename Value>
    auto item(Value Item::*field)
    {
        copyToo(field);
        return placeOf(std::function([this]() -> Item& { return shownItem(); }), field);
    }
    /// What no row of the form has, but is copied with the item.
    template <typename Value>
    void copyToo(Value Item::*field)
    {
        copies.emplace_back([field](const Item& from, Item& to) { to.*field = from.*field; });
    }

    Item& itemAt(int index) { return (this->values.*items)[size_t(places[size_t(index)])]; }
    Item& shownItem() { return itemAt(choice->index()); }

    /// Where the items that the page lists stand in the record, which has just been read.
    virtual std::vector<int> positions()
    {
        std::vector<int> all((this->values.*items).size());
        std::iota(all.begin(), all.end(), 0);
        return all;
    }
    /// What the list calls them.
    virtual QStringList names() = 0;

    bool valuesRead() override
    {
        places = positions();
        choice->setNames(names());
        return !places.empty();
    }

    ItemChoice* choice = nullptr;

private:
    std::vector<Item> Param::*const items;
    std::vector<int> places;
    std::vector<std::function<void(const Item&, Item&)>> copies;
};

/// The cameras of a device by which its settings are asked, in the tree's order: those of the first of these
/// types of which there are any. Most settings know 16.
inline constexpr size_t MostCameras = 16;
std::vector<VideoRequest> camerasOf(const CDunmarrowApp& app, const DeviceId& device,
                                    const std::vector<ChannelType>& types = {ChannelType::Video,
                                                                             ChannelType::SubStream},
                                    size_t most = MostCameras);
/// The numbers by which a device knows its cameras.
std::vector<int> channelsOf(const std::vector<VideoRequest>& cameras);

/// A page for settings that a device has for each camera.
template <typename Param>
class CameraPage : public ItemPage<Param, typename decltype(Param::channels)::value_type>
{
protected:
    using Item = typename decltype(Param::channels)::value_type;
    using Base = ItemPage<Param, Item>;
    using GetCameras = Answer<Param> (*)(LibInstance&, const VideoRequest&, const std::vector<int>& channels);

    CameraPage(CDunmarrowApp& app, quint32 title, GetCameras get, typename Base::Set set,
               std::vector<ChannelType> types = {ChannelType::Video, ChannelType::SubStream},
               size_t most = MostCameras)
        : Base(
              app, title,
              [get](LibInstance& library, const VideoRequest& device) { return get(library, device, {}); },
              std::move(set), &Param::channels),
          getCameras(get),
          types(std::move(types)),
          most(most)
    {
    }

    /// The camera whose settings are shown.
    const VideoRequest& camera() const { return cameras.at(size_t(this->choice->index())); }

    typename Base::Get request() override
    {
        cameras = camerasOf(this->app, this->device().PUID, types, most);
        if (cameras.empty())
            return {};
        return [get = getCameras, channels = channelsOf(cameras)](LibInstance& library,
                                                                  const VideoRequest& device) {
            return get(library, device, channels);
        };
    }

    std::vector<int> positions() override
    {
        const std::vector<Item>& told = this->values.channels;
        std::vector<int> found;
        std::erase_if(cameras, [&told, &found](const VideoRequest& camera) {
            const auto item = std::ranges::find(told, camera.GUID.channelNumber(), &Item::channel);
            if (item != told.end())
                found.push_back(int(item - told.begin()));
            return item == told.end();
        });
        return found;
    }
    QStringList names() override
    {
        QStringList all;
        for (const VideoRequest& camera : cameras)
            all += camera.GUName;
        return all;
    }

private:
    const GetCameras getCameras;
    const std::vector<ChannelType> types;
    const size_t most;
    std::vector<VideoRequest> cameras;
};
