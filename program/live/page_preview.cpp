#include "program/live/page_preview.h"

#include <QHBoxLayout>

#include "program/live/vehicle_routing_table.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

CPagePreview::CPagePreview(CDunmarrowApp& app)
    : app(app),
      leftPane(new CLeftPreview(app)),
      splitter(new CDlgLeftSplliter(leftPane)),
      frame(new CChildPreview(app)),
      bottomPane(new CBottomPreview(app)),
      windows(
          new VehicleWindows(app, leftPane->tree(), bottomPane->lists().vehicleList(), frame->map(), this))
{
    auto row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    row->addWidget(leftPane);
    row->addWidget(splitter);
    auto column = new QVBoxLayout;
    column->setSpacing(0);
    column->addWidget(frame, 1);
    column->addWidget(bottomPane);
    row->addLayout(column, 1);

    connect(frame, &CChildPreview::toggleFullScreen, this, &CPage::toggleFullScreen);
    connect(&app.deviceTree, &DeviceTree::loaded, this, &CPagePreview::RefreshVehicleFixes);
    connect(&app.drivers, &WaitingDrivers::changed, this,
            [this] { emit unsealingAwaited(int(this->app.drivers.all().size())); });
    connectTree();
    connectMap();
    connectAlarms();
    connectPlans();
    connectStations();
}

void CPagePreview::connectTree()
{
    CDeviceTreeCtrl& tree = leftPane->tree();
    CMngPreview& grid = frame->grid();
    CMngPicture& pictures = frame->pictureGrid();
    CBottomChildPreview& lists = bottomPane->lists();

    connect(&tree, &CDeviceTreeCtrl::channelOpened, this,
            [this, &grid, &pictures](const VideoRequest& channel) {
                if (frame->showsVideo())
                    grid.OpenChannel(channel);
                else if (frame->showsPictures())
                    pictures.OpenChannel(channel);
            });
    connect(&tree, &CDeviceTreeCtrl::openChannel, this, [this, &tree](const VideoRequest& channel) {
        frame->ShowWindows();
        emit tree.channelOpened(channel);
    });
    connect(&tree, &CDeviceTreeCtrl::openChannels, this,
            [this, &grid, &pictures](const std::vector<VideoRequest>& channels) {
                frame->ShowWindows();
                if (frame->showsVideo())
                    grid.OpenChannels(channels);
                else
                    pictures.OpenChannels(channels);
            });
    connect(&tree, &CDeviceTreeCtrl::fillWindows, this,
            [this, &grid, &pictures](const std::vector<VideoRequest>& channels) {
                frame->ShowWindows();
                if (frame->showsVideo())
                    grid.FillPage(channels);
                else
                    pictures.FillPage(channels);
            });
    connect(&tree, &CDeviceTreeCtrl::deviceClicked, &lists, &CBottomChildPreview::SelectVehicle);
    connect(&tree, &CDeviceTreeCtrl::snapshotTaken, &lists,
            [this, &lists, &pictures](const QString& device, const OrderResult& order) {
                constexpr quint32 taken = 237, notTaken = 238;
                pictures.Refresh(); // some may be there in any case
                QString line = endText(order, LoadText(taken), LoadText(notTaken), app.edition().ErrorReport);
                line.replace(u'\n', u' ');
                lists.InsertInfoItem(PlatformTime::format(Clock::now()), device, line);
                if (order.isDone())
                    app.ShowNote(NoteKind::Notice, device + u'\n' + LoadText(taken));
                else
                    app.tellFailure(device, order, notTaken);
            });
    const auto showCamera = [this, &grid] {
        leftPane->camera().ShowCamera(grid.GetSelectedWindow()->GetVideoRequest());
    };
    connect(&grid, &CMngPreview::selectionChanged, &tree, [&grid, &tree, showCamera] {
        if (const DeviceId channel = grid.GetSelectedWindow()->GetVideoRequest().GUID; !channel.isEmpty())
            tree.select(channel);
        showCamera();
    });
    connect(&app.events, &EventDispatcher::deviceStateChanged, this, showCamera);
}

void CPagePreview::connectMap()
{
    CDeviceTreeCtrl& tree = leftPane->tree();
    CDlgMngMapPreview& map = frame->map();
    connect(&tree.devices(), &DeviceModel::vehiclesChecked, &map, &CDlgMngMapPreview::ShowVehicles);
    // By now the map has forgotten which vehicles it showed.
    connect(&app.deviceTree, &DeviceTree::loaded, &tree, &CDeviceTreeCtrl::CheckAgain);
    connect(&tree, &CDeviceTreeCtrl::deviceClicked, &map, &CDlgMngMapPreview::LocateVehicle);
    connect(&tree, &CDeviceTreeCtrl::followVehicle, &map, &CDlgMngMapPreview::FollowVehicle);
    connect(&tree, &CDeviceTreeCtrl::trackVehicle, &map, &CDlgMngMapPreview::TrackVehicle);
    connect(&map, &CDlgMngMapPreview::areaSearched, windows, &VehicleWindows::ShowRegionalSearch);
    const auto locate = [&tree, &map](const DeviceId& vehicle) {
        tree.select(vehicle.channel(DeviceId::Node));
        map.LocateVehicle(vehicle);
    };
    CBottomChildPreview& lists = bottomPane->lists();
    connect(&lists, &CBottomChildPreview::locateVehicle, this, locate);
    connect(&windows->lockControl(), &CDlgLockCtrl::locateVehicle, this, locate);
    connect(&windows->lockControl(), &CDlgLockCtrl::locateVehicle, &lists,
            &CBottomChildPreview::SelectVehicle);
}

void CPagePreview::connectAlarms()
{
    connect(&app.linkage, &AlarmLinkage::blink, &blinker, &TreeBlinker::add);
    connect(&app.linkage, &AlarmLinkage::deviceWentOffLine, &blinker,
            qOverload<const DeviceId&>(&TreeBlinker::clear));
    connect(&app.events, &EventDispatcher::connectionLost, &blinker, qOverload<>(&TreeBlinker::clear));
    connect(&blinker, &TreeBlinker::shown, this, [this](const TreeBlinkRequest& request, bool alarm) {
        leftPane->tree().devices().setAlarm(request.device, request.channel, alarm);
        bottomPane->lists().SetVehicleAlarm(request.device, alarm);
        bottomPane->SetAlarm(alarm);
    });
    // What the map shows ends with the blinking.
    connect(&blinker, &TreeBlinker::ended, this, [this](const TreeBlinkRequest& request) {
        if (request.SpecialityID)
            frame->map().ShowSpeciality(request.alarmKind, request.SpecialityID, false);
        if (!blinker.isBlinking(request.device))
            frame->EndAlarm(request.device);
    });
    connect(&app.events, &EventDispatcher::carStateChanged, this, [this](const DeviceId& vehicle) {
        if (!blinker.isBlinking(vehicle))
            blinker.add({vehicle, {}});
    });
}

void CPagePreview::connectPlans()
{
    CMngPicture& pictures = frame->pictureGrid();
    connect(&leftPane->plans(), &CProjectTree::starting, frame, &CChildPreview::ShowPictures);
    connect(&app.plans, &PreviewPlans::stepBegan, &pictures, [&pictures](const PlanStep& step) {
        std::vector<DeviceId> channels;
        for (const PlanWindow& window : step.windows)
            channels.emplace_back(window.DeviceID);
        pictures.ApplyStep({std::chrono::seconds(step.nInterval), step.nWndSplit, std::move(channels)});
    });
    connect(&app.plans, &PreviewPlans::paused, &pictures, &CMngPicture::HaltPlan);
    connect(&app.plans, &PreviewPlans::stopped, &pictures, &CMngPicture::EndPlan);
    connect(&pictures, &CMngPicture::stepEnded, &app.plans, &PreviewPlans::showNextStep);
}

void CPagePreview::connectStations()
{
    connect(&leftPane->stationTree(), &CPetrolStationTree::locate, &frame->map(),
            &CDlgMngMapPreview::LocateStation);
    connect(&leftPane->tree(), &CDeviceTreeCtrl::assignStations, this, [this](const VideoRequest& vehicle) {
        if (!stationTable)
            stationTable = new CVehicleRoutingTable(app, this);
        stationTable->SetVehicle(vehicle, bottomPane->lists().GetVehicleGpsText(vehicle.PUID));
    });
}

/// Asks where the vehicles were last that have not told it since.
void CPagePreview::RefreshVehicleFixes()
{
    std::vector<DeviceId> silent;
    for (const VideoRequest& device : app.devices.GetVideoRequests()) {
        if (!app.fleet.GetCachedAddress(device.PUID))
            silent.push_back(device.PUID);
    }
    lastPositions.start([&library = app.library, silent] { return GetEndGpsInfo(library, silent).value; },
                        [this](const std::vector<PuGpsInfo_t>& positions) {
                            for (const PuGpsInfo_t& position : positions)
                                app.fleet.QueueGpsJob(position);
                        });
}

void CPagePreview::ResetContent()
{
    lastPositions.cancel();
    blinker.clear();
}

void CPagePreview::SetFullView(bool full)
{
    bottomPane->FinishSlide();
    splitter->SetFullView(full);
    bottomPane->setVisible(!full);
    frame->SetFullView(full);
}

void CPagePreview::OnShowPage(bool shown)
{
    frame->OnShowPage(shown);
    if (shown)
        return;
    windows->closeAll();
    if (stationTable)
        stationTable->close();
    leftPane->stationTree().CloseList();
}

void CPagePreview::ClosePage()
{
    windows->closeAll();
    bottomPane->FinishSlide();
    leftPane->tree().endTalk();
    app.plans.stop();
    frame->grid().StopAllVideo();
}
