#include "program/views/vehicle_box.h"

#include "program/controls/texts.h"

VehicleBox::VehicleBox(CDunmarrowApp& app, bool offersAll) : app(app), offersAll(offersAll)
{
    connect(&app.deviceTree, &DeviceTree::loaded, this, [this] {
        if (isVisible())
            FillDeviceCombo();
    });
}

std::optional<VideoRequest> VehicleBox::device() const
{
    const int entry = chosen();
    if (entry < 0 || isAll())
        return {};
    const auto node = app.devices.GetDeviceNode(ids[size_t(entry)]);
    return node ? std::optional(node->device) : std::nullopt;
}

void VehicleBox::ReloadTexts()
{
    if (offersAll && count())
        FillDeviceCombo(); // "all" has another name
}

void VehicleBox::showEvent(QShowEvent* event)
{
    FillDeviceCombo(); // vehicles may have come while it was hidden
    CComboBoxExt::showEvent(event);
}

void VehicleBox::FillDeviceCombo()
{
    QStringList nextNames;
    std::vector<DeviceId> nextIds;
    if (offersAll) {
        nextNames.append(LoadText(1128));
        nextIds.emplace_back();
    }
    for (const VideoRequest& device : app.devices.GetVideoRequests()) {
        nextNames.append(device.PUName);
        nextIds.push_back(device.PUID);
    }
    if (nextNames == names && nextIds == ids)
        return; // the operator may be choosing

    const int entry = chosen();
    const std::optional<DeviceId> before = entry < 0 ? std::nullopt : std::optional(ids[size_t(entry)]);
    const QString typed = currentText();
    names = nextNames;
    ids = std::move(nextIds);
    clear();
    addItems(names);
    const auto again = before ? std::ranges::find(ids, *before) : ids.end();
    if (again != ids.end())
        setCurrentIndex(int(again - ids.begin()));
    else if (!typed.isEmpty())
        setEditText(typed);
}
