#pragma once

#include <unordered_map>

#include <QAbstractItemModel>
#include <QIcon>
#include <QTimer>

#include "program/state/device_tree.h"
#include "program/state/event_dispatcher.h"

/// The platform's device tree for a view: domains and areas with their devices on line and in all, devices,
/// and their channels in a folder for each kind. Below a domain or area come domains and areas, then devices
/// on line, then those off line, each by the initials of its name. Every item has a check box, which takes
/// those below it along. The model follows the device tree and the states of the devices by itself.
///
/// It can also hold only what one kind of page has a use for, without folders.
class DeviceModel : public QAbstractItemModel
{
    Q_OBJECT

public:
    enum class Contents
    {
        Everything,
        Devices,        ///< without their channels and check boxes
        DevicesToCheck, ///< the same with check boxes, which only devices on line may have checked
        Vehicles,       ///< of the devices only these, without check boxes
        Cameras         ///< of the channels only these, without check boxes
    };
    DeviceModel(const CManageList& devices, const DeviceTree& tree, const EventDispatcher& events,
                Contents contents = Contents::Everything);

    /// Shows the device tree as it is now, with nothing checked.
    void rebuild();

    /// What the item shows, as the device list knows it now; nothing for a folder.
    std::optional<DEVICE_NODE> node(const QModelIndex& index) const;
    /// Names an item also after the tree was loaded anew: a channel by its id, a device by that of its node,
    /// a domain or area by its own, a folder by one that no channel has.
    DeviceId id(const QModelIndex& index) const;
    QModelIndex find(const DeviceId& id) const;

    /// Everything whose name or its initials contain the text, at most so many.
    QModelIndexList search(const QString& text, int most) const;
    bool hasVehicleBelow(const QModelIndex& index) const;
    /// The video channels below an item, in the device's order.
    std::vector<VideoRequest> videoChannels(const QModelIndex& index, bool checkedOnly = false) const;
    /// The checked devices below an item, in the order of the tree.
    std::vector<VideoRequest> checkedDevices(const QModelIndex& index = {}) const;

    /// Shows that a device has an alarm, and also its channel if one is given.
    void setAlarm(const DeviceId& device, const DeviceId& channel, bool alarm);
    /// While it is held, every row stays where it is: whoever points at a device hits it, also when that or
    /// another one goes off line at this moment.
    void holdOrder(bool held);
    /// Shows whether a vehicle knows where it is.
    void setPositionKnown(const DeviceId& vehicle, bool known);

    QModelIndex index(int row, int column, const QModelIndex& parent = {}) const override;
    QModelIndex parent(const QModelIndex& child) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& = {}) const override { return 1; }
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    QMimeData* mimeData(const QModelIndexList& indexes) const override;

signals:
    /// The operator chose to see these vehicles on the map, or no more.
    void vehiclesChecked(const std::vector<DeviceId>& vehicles, bool checked);
    /// Of DevicesToCheck: the operator checked or cleared these, or they came on line in an area that is
    /// checked. An area stays checked while its devices are off line; nothing tells of those that go. Cleared
    /// are also those off line, whether they were checked before or not.
    void devicesChecked(const std::vector<DeviceId>& devices, bool checked);

private:
    struct Item
    {
        DeviceId id;
        QString name;
        QString initials;
        int position = 0; ///< in the device list; 0 for a folder
        DeviceNodeKind kind = DeviceNodeKind::Domain;
        ChannelType type = ChannelType::Device; ///< of a channel, or of those in a folder
        bool isVehicle = false;
        bool onLine = true;
        bool alarm = false;
        bool positionKnown = true;
        Qt::CheckState check = Qt::Unchecked;
        int devices = 0; ///< the item itself or below it
        int devicesOnLine = 0;

        int parent = 0;
        int row = 0; ///< among the parent's children
        std::vector<int> children;
    };

    bool holds(const DEVICE_NODE& node) const;
    int add(Item item, int parent);
    int folderOf(int device, const Item& channel);
    void sortChildren(int parent);
    void sortLater(int parent);
    void sortNow();

    void setState(const std::vector<DEVICE_NODE>& nodes);
    void setAllOffLine();
    void setChecked(int item, Qt::CheckState state);
    bool mayCheck(const Item& item) const;
    void clearOffLine(int device);

    const Item& at(const QModelIndex& index) const { return items[size_t(itemOf(index))]; }
    static int itemOf(const QModelIndex& index);
    QModelIndex indexOf(int item) const;
    void changed(int item);
    QString text(const Item& item) const;
    int image(const Item& item) const;

    const CManageList& devices;
    const DeviceTree& tree;
    const Contents contents;
    const QList<QIcon> images;

    std::vector<Item> items; ///< the first one holds the top of the tree and is not shown
    std::unordered_map<DeviceId, int> byId;
    std::vector<int> unsorted; ///< items whose children may stand in another order now
    QTimer sorting;
    bool isOrderHeld = false;
};
