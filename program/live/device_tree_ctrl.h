#pragma once

#include <list>

#include "program/live/talk_back.h"
#include "program/views/device_tree_view.h"

class FootNote;
class QMenu;

/// The device tree of the live page. From here the operator opens video, talks to drivers and has snapshots
/// taken.
class CDeviceTreeCtrl : public DeviceTreeView
{
    Q_OBJECT

public:
    explicit CDeviceTreeCtrl(CDunmarrowApp& app);

    void endTalk() { talk.end(); }
    /// What a double click or Enter does. Some desktops activate items by a single click: too easily.
    void Open(const QModelIndex& index);
    /// The user signed out.
    void ResetContent();

signals:
    /// To be shown in the selected live window, if live windows are in view.
    void channelOpened(const VideoRequest& channel);
    /// The same by a command, which brings the live windows into view. So do the next two.
    void openChannel(const VideoRequest& channel);
    /// To be shown side by side, from the first live window on.
    void openChannels(const std::vector<VideoRequest>& channels);
    /// To be shown in the live windows that are in view.
    void fillWindows(const std::vector<VideoRequest>& channels);
    void deviceClicked(const DeviceId& device);
    /// The map is to keep a vehicle in view, or no more.
    void followVehicle(const DeviceId& vehicle, bool follow);
    /// The same, and its way is to be drawn.
    void trackVehicle(const DeviceId& vehicle, bool track);
    /// The operator wants to say where the locks of a vehicle may be unsealed.
    void assignStations(const VideoRequest& vehicle);
    void writeToVehicle(const VideoRequest& vehicle);
    void writeToVehicles(const std::vector<VideoRequest>& vehicles);
    void sealVehicles(const std::vector<VideoRequest>& vehicles);
    void showVehicleInfo(const std::vector<VideoRequest>& vehicles);
    /// The operator ticked vehicles, or cleared them.
    void vehiclesTicked(const std::vector<DeviceId>& vehicles, bool on);
    /// A device was asked for pictures of its channels.
    void snapshotTaken(const QString& device, const OrderResult& order);

protected:
    void drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                 const QModelIndex& index) const override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void restorePlace() override;

private:
    void addGroupCommands(QMenu& menu, const QModelIndex& index);
    void addDeviceCommands(QMenu& menu, const VideoRequest& device);
    void addChannelCommands(QMenu& menu, const VideoRequest& channel);
    void takeSnapshots(const VideoRequest& device);
    void switchOutput(const VideoRequest& output, bool on);
    std::vector<VideoRequest> checkedVehicles(const DeviceId& area) const;
    void writeToChecked(const DeviceId& area);

    void onClicked(const QModelIndex& index);
    // Ids by value: they may be those that are forgotten here.
    void FollowVehicle(DeviceId vehicle, bool follow);
    void TrackVehicle(DeviceId vehicle, bool track);

    FootNote* loading; ///< how it goes while the tree is loaded anew
    TalkBack talk;
    std::list<BackgroundRequest> snapshots;
    DeviceId followed;                  ///< by the map
    DeviceId tracked;                   ///< its way is drawn
    std::optional<bool> checkedByClick; ///< the click has chosen vehicles for the map, or hidden them
};
