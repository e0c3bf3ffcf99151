#include "mappage/gis_map_page.h"

#include <QApplication>

#include "mapengine/map/tiles/tile_layer.h"
#include "mapengine/mapwindow/map_text.h"
#include "mappage/address_parse.h"
#include "mappage/tamsel_app.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int aboveScale = 46; ///< what stands above the scale bar ends so far from the lower edge
}

CGisMapPage::CGisMapPage(QWidget* parent) : QWidget(parent)
{
    CTamselApp::GetInstance().pages.push_back(this);
    if (const QString symbols = u"google"_s; CRenderManager::GetRenderManager().GetSymbolLibName() != symbols)
        map.SetSymbolLib(symbols);
    connect(&map, &CGeoSorvan::satelliteChosen, this, [this](bool chosen) {
        satellite = chosen;
        ApplyMapType();
    });
    unreachable.setStyleSheet(
        u"color: #363636; background: #F3F4F5; border: 1px solid #8D9EAE; padding: 3px 8px"_s);
    unreachable.hide();
    tiles.GetMapLayer().failingChanged = [this](bool failing) {
        unreachable.setVisible(failing);
        placeNote();
    };
    connect(&legendButton, &PanelButton::opened, this, &CGisMapPage::placeScaleBar);
    ApplyMapType();
    ApplyWorkspace();
    options.home = {};
    SetOptions({});
}

CGisMapPage::~CGisMapPage()
{
    endSearch();
    std::erase(CTamselApp::GetInstance().pages, this);
}

void CGisMapPage::SetOptions(const GIS_WND_OPTION& newOptions)
{
    const GIS_WND_OPTION before = std::exchange(options, newOptions);
    map.SetMapBkColor(options.background);
    map.scaleBar.shown = options.scaleBar;
    for (const auto& [command, shown] : {std::pair(MapCommand::ZoomIn, options.zoomButtons),
                                         {MapCommand::ZoomOut, options.zoomButtons},
                                         {MapCommand::Pan, options.zoomButtons},
                                         {MapCommand::FullView, options.zoomButtons},
                                         {MapCommand::Distance, options.distance},
                                         {MapCommand::Area, options.area},
                                         {MapCommand::Circle, options.circle},
                                         {MapCommand::Rectangle, options.rectangle},
                                         {MapCommand::Polygon, options.polygon},
                                         {MapCommand::Route, options.route},
                                         {MapCommand::ClearDrawings, options.clearDrawings},
                                         {MapCommand::Layers, options.layers},
                                         {MapCommand::SearchVehicles, options.searchVehicles},
                                         {MapCommand::SavePicture, options.savePicture}})
        map.ShowButton(command, shown);
    for (PanelButton* button : {&legendButton, &overviewButton}) {
        button->setVisible(options.overview);
        button->Open(false);
    }
    map.versionMark = !options.overview; // the legend's button is there
    searchBar.setVisible(options.searchBar);
    if (!(options.home == before.home))
        map.SetHomeBox(options.home);
    map.RedrawMap();
}

void CGisMapPage::ApplyMapType()
{
    const GIS_LIB_OPTION common = CTamselApp::GetInstance().GetOptions();
    map.ShowButton(MapCommand::Satellite, HasSatellite(common.mapType));
    MapSource source = ChooseMapSource(common, satellite);
    const bool known = source.tiles != nullptr;
    if (!known)
        source = BlankMap(); // a server that is no more ours must not hear where our vehicles are
    const bool atHome = tiles.IsEmpty() || map.IsAtHome();
    const PointD center = map.PJtoBL(map.GetScreenCenter());
    minLevel = source.minLevel;
    maxLevel = source.maxLevel;
    map.EndZoom();
    map.SetMinVisibleLevel(minLevel);
    map.SetLevelCount(maxLevel);
    tiles.Show(std::move(source));
    unreachable.setVisible(!known);
    map.PlaceCars();
    if (atHome)
        map.ShowHome();
    else
        map.ShowLevelInBL(map.GetCurLevel(), center);
    emit mapTypeApplied();
}

void CGisMapPage::ApplyWorkspace()
{
    workspace.Show(CTamselApp::GetInstance().GetOptions().workspace);
}

void CGisMapPage::ReloadTexts()
{
    map.ReloadTexts();
    placeNote();
    placeScaleBar();
    QEvent changed(QEvent::LanguageChange); // goes on to all windows inside
    QApplication::sendEvent(this, &changed);
    map.FreshExtern();
}

// The controls

void CGisMapPage::resizeEvent(QResizeEvent*)
{
    map.setGeometry(rect());
    placeControls();
}

void CGisMapPage::placeControls()
{
    constexpr int stripPlace = 20, legendLeft = 6;
    strip.move(stripPlace, stripPlace);
    strip.setVisible(strip.geometry().bottom() < height() - aboveScale); // the wheel zooms low pages
    searchBar.Place();
    for (QWidget* control : {static_cast<QWidget*>(&overview), static_cast<QWidget*>(&overviewButton)})
        control->move(width() - control->width(), height() - control->height());
    legendButton.move(legendLeft, height() - legendButton.height());
    // On a low page it stands beside the control strip.
    const int top = legendButton.y() - legend.height();
    const QRect taken = strip.geometry();
    legend.move(top > taken.bottom() ? legendLeft : taken.right() + legendLeft, top);
    placeScaleBar();
    placeNote();
}

/// Beside the legend while that is open.
void CGisMapPage::placeScaleBar()
{
    constexpr int left = 20;
    map.scaleBar.left = legend.isHidden() ? left : legend.geometry().right() + left;
    map.scaleBar.metres = MapText(109);
    map.scaleBar.kilometres = MapText(110);
    map.FreshDynamic();
}

/// Above the scale bar, which it may be wider than.
void CGisMapPage::placeNote()
{
    unreachable.setText(MapText(106));
    unreachable.adjustSize();
    unreachable.move((width() - unreachable.width()) / 2, height() - unreachable.height() - aboveScale);
}

// Places by name

void CGisMapPage::endSearch()
{
    search.cancel();
    addressSearch.cancel();
    searchEnd.request_stop();
}

void CGisMapPage::SearchPlaces(const QString& name)
{
    endSearch();
    searchEnd = {};
    map.places.clear();
    map.FreshExtern();
    search.start([name, stop = searchEnd.get_token()] { return FindPlaces(name, stop); },
                 [this](std::optional<std::vector<PlaceResult>> found) {
                     map.places = found ? std::move(*found) : std::vector<PlaceResult>();
                     map.FreshExtern();
                     emit placesFound(found.has_value());
                     findAddress(0);
                     if (const auto told = map.events.placesFound)
                         told(map.places);
                 });
}

/// One after the other, until the service is silent once.
void CGisMapPage::findAddress(size_t index)
{
    if (index >= map.places.size())
        return;
    addressSearch.start([place = map.places[index].position,
                         stop = searchEnd.get_token()] { return FindPlaceAddress(place, stop); },
                        [this, index](const std::optional<QString>& address) {
                            if (!address)
                                return;
                            map.places[index].address = *address;
                            emit addressFound(int(index));
                            findAddress(index + 1);
                        });
}

void CGisMapPage::ClearPlaces()
{
    endSearch();
    map.places.clear();
    map.FreshExtern();
    emit placesCleared();
}

void CGisMapPage::ShowPlace(int index)
{
    if (index >= 0 && index < int(map.places.size()))
        map.ShowPlace(map.places[size_t(index)].position, CurrentLevel, 1);
}
