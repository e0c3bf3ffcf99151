#include "program/live/track_window.h"

#include <QDropEvent>
#include <QLabel>
#include <QVBoxLayout>

#include "mappage/tamsel.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/views/dragged_node.h"

using namespace Qt::StringLiterals;

/// Is filled by a map, in whose middle a note may stand.
class MapPlace : public QWidget
{
public:
    MapPlace()
    {
        // As other notes on maps look.
        note->setStyleSheet(
            u"color: #363636; background: #F3F4F5; border: 1px solid #8D9EAE; padding: 3px 8px"_s);
        note->setAttribute(Qt::WA_TransparentForMouseEvents);
        auto layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 40); // the map has a note of its own below
        layout->addWidget(note, 0, Qt::AlignCenter);
    }

    CGisMapPage* const map = GisCreateSorvan(this);
    QLabel* const note = new QLabel(this);

protected:
    void resizeEvent(QResizeEvent*) override { GisMoveSorvan(map, rect()); }
};

CMapTrackPreview::CMapTrackPreview(CDunmarrowApp& app) : CMapTrackPreview(app, new MapPlace) {}

CMapTrackPreview::CMapTrackPreview(CDunmarrowApp& app, MapPlace* place)
    : GridWindow(place),
      app(app),
      map(place->map),
      vehicles(app, map, MapVehicles::Which::One),
      invitation(place->note),
      enlargeButton(addButton(u"WinZoom.png"_s)),
      trackButton(addButton(u"TrackLine.png"_s)),
      closeButton(addButton(u"Preview_Close.png"_s))
{
    constexpr int allChannels = 0xF;
    GisRegisterCallBack(
        map, {.videoWanted = [&app](const DeviceId& seen) { app.ShowPopupVideo(seen, allChannels); }});
    GisSetSorvanOpction(map, {.zoomButtons = false, .overview = false});
    for (QWidget* part : place->findChildren<QWidget*>())
        part->installEventFilter(this); // a click on the map selects the window
    setAcceptDrops(true);
    SetMovable(false);

    connect(&vehicles, &MapVehicles::placed, this, [this] {
        constexpr int streetLevel = 20;
        if (!std::exchange(isPlaced, true))
            GisDoPositionByPuid(map, vehicle.PUID, FollowMode::Follow, streetLevel);
    });
    connect(enlargeButton, &CPngButton::clicked, this, &GridWindow::enlarge);
    connect(trackButton, &CPngButton::clicked, this, [this] { showTrack(!hasTrack); });
    connect(closeButton, &CPngButton::clicked, this, &CMapTrackPreview::StopFollowing);
    connect(&app, &CDunmarrowApp::settingsChanged, this,
            [this] { ShowStrip(this->app.settings.ShowCaption); });
    ShowStrip(app.settings.ShowCaption);
    ReloadTexts();
    updateButtons();
}

void CMapTrackPreview::SetVehicle(const VideoRequest& next)
{
    vehicle = next;
    isPlaced = hasTrack = false;
    vehicles.Show(vehicle.PUID);
    updateButtons();
    emit channelChanged();
}

void CMapTrackPreview::StopFollowing()
{
    constexpr int regionLevel = 7;
    if (isPlaying())
        GisSetCurLevel(map, regionLevel);
    SetVehicle({});
}

void CMapTrackPreview::ResetContent()
{
    StopFollowing();
    GisSwitchMapTool(map, MapTool::FullView);
}

void CMapTrackPreview::showTrack(bool show)
{
    hasTrack = show;
    show ? GisEnableCarTrack(map, vehicle.PUID) : GisDisableCarTrack(map, vehicle.PUID);
    if (!show) // the map stays with the vehicle
        GisDoPositionByPuid(map, vehicle.PUID, FollowMode::Follow);
    updateButtons();
}

void CMapTrackPreview::updateButtons()
{
    for (CPngButton* button : {enlargeButton, trackButton, closeButton})
        button->setEnabled(isPlaying());
    trackButton->SetSelected(hasTrack);
    invitation->setVisible(!isPlaying());
    updateStrip();
}

void CMapTrackPreview::ReloadTexts()
{
    enlargeButton->setToolTip(LoadText(148));
    trackButton->setToolTip(LoadText(1034));
    closeButton->setToolTip(LoadText(151));
    invitation->setText(LoadText(1840));
    updateStrip();
}

void CMapTrackPreview::writeStrip(StripWriter& strip) const
{
    if (isPlaying())
        return strip.write(vehicle.PUName, nameColour());
    strip.write(LoadText(1033) + QString::number(index() + 1), nameColour());
}

// --- The mouse ---

bool CMapTrackPreview::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonPress)
        emit pressed();
    return false;
}

void CMapTrackPreview::dragEnterEvent(QDragEnterEvent* event)
{
    const auto node = draggedNode(event->mimeData(), app.devices);
    event->setAccepted(node && node->isVehicle() && node->GUType == ChannelType::Device);
}

void CMapTrackPreview::dropEvent(QDropEvent* event)
{
    if (const auto node = draggedNode(event->mimeData(), app.devices))
        SetVehicle(*node);
}

// --- The four ---

CMapTrackDlg::CMapTrackDlg(CDunmarrowApp& app) : app(app)
{
    connect(&app.deviceTree, &DeviceTree::loaded, this, &CMapTrackDlg::DropMissingVehicles);
    connect(&app.map, &MapChoice::areaChosen, this, [this](const MAP_SERVER_INFO& chosen) {
        area = chosen;
        for (const CMapTrackPreview* window : windows())
            showArea(window->page(), area);
    });
}

void CMapTrackDlg::showEvent(QShowEvent* event)
{
    constexpr int count = 4;
    while (all.size() < count) {
        auto window = new CMapTrackPreview(app);
        showArea(window->page(), area);
        addWindow(window);
    }
    GridOf::showEvent(event);
}

void CMapTrackDlg::DropMissingVehicles()
{
    for (CMapTrackPreview* window : windows()) {
        if (!window->isPlaying() || !app.deviceTree.isComplete())
            continue; // it may be in what is missing
        if (!app.devices.GetDeviceNode(window->GetVideoRequest().PUID))
            window->StopFollowing();
    }
}

void CMapTrackDlg::EndAlarm(const DeviceId& vehicle)
{
    for (CMapTrackPreview* window : windows())
        window->EndAlarm(vehicle);
}
