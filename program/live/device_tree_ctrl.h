#pragma once

#include <list>

#include <QTreeView>

#include "program/live/talk_back.h"
#include "program/state/dunmarrow_app.h"
#include "program/views/device_model.h"

class EmptyNote;
class QMenu;

/// The device tree of the live page. From here the operator opens video, talks to drivers and has snapshots
/// taken.
class CDeviceTreeCtrl : public QTreeView
{
    Q_OBJECT

public:
    explicit CDeviceTreeCtrl(CDunmarrowApp& app);

    DeviceModel& devices() { return model; }
    /// Selects a device or channel and brings it into view; one that the tree lacks changes nothing.
    void select(const DeviceId& id);

    void endTalk() { talk.end(); }
    void ReloadTexts();
    /// After the devices were loaded anew: what was ticked before is ticked, and its vehicles are told of,
    /// once more.
    void CheckAgain();
    /// The user signed out.
    void ResetContent();

signals:
    /// To be shown in the selected live window.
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
    /// A device was asked for pictures of its channels.
    void snapshotTaken(const QString& device, bool success);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void addGroupCommands(QMenu& menu, const QModelIndex& index);
    void addDeviceCommands(QMenu& menu, const VideoRequest& device);
    void addChannelCommands(QMenu& menu, const VideoRequest& channel);
    void takeSnapshots(const VideoRequest& device);

    void onClicked(const QModelIndex& index);
    // Ids by value: they may be those that are forgotten here.
    void FollowVehicle(DeviceId vehicle, bool follow);
    void TrackVehicle(DeviceId vehicle, bool track);

    void keepPlace();
    void restorePlace();
    void keepExpanded(const QModelIndex& parent);
    void keepChecked(const QModelIndex& parent);

    CDunmarrowApp& app;
    DeviceModel model;
    EmptyNote* emptyNote;
    TalkBack talk;
    std::list<BackgroundRequest> snapshots;
    DeviceId followed;                  ///< by the map
    DeviceId tracked;                   ///< its way is drawn
    std::optional<bool> checkedByClick; ///< the click has chosen vehicles for the map, or hidden them

    // What the operator sees of the tree, while it is loaded anew.
    std::vector<DeviceId> expandedItems;
    std::vector<DeviceId> checkedItems; ///< without those below them
    DeviceId currentItem;
    int scrolled = 0;
};
