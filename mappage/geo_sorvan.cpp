#include "mappage/geo_sorvan.h"

#include <QFileDialog>
#include <QMouseEvent>
#include <QPointer>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/vect_layer.h"
#include "mapengine/mapwindow/map_button.h"
#include "mapengine/mapwindow/map_text.h"
#include "mappage/tamsel_app.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/geometry/geo_algorithm.h"
#include "support/records/place.h"

using namespace Qt::StringLiterals;

namespace {

/// Its animation; those of vehicles have other ids.
constexpr unsigned positionMark = 1000;

struct CommandInfo
{
    const char* image;
    quint32 text;
    int tool = 0; ///< that it takes up, if any
};

const CommandInfo& infoOf(MapCommand command)
{
    static const CommandInfo infos[] = {{"ZoomIn.png", 1, TOOL_ZOOM_IN},
                                        {"ZoomOut.png", 2, ZoomOutTool},
                                        {"Pan.png", 3, TOOL_PAN},
                                        {"FullView.png", 4},
                                        {"Distance.png", 5, DistanceTool},
                                        {"Area.png", 6, AreaTool},
                                        {"Circle.png", 14, CircleTool},
                                        {"Rectangle.png", 13, RectangleTool},
                                        {"Polygon.png", 15, PolygonTool},
                                        {"Route.png", 17, RouteTool},
                                        {"Clear.png", 18},
                                        {"Layers.png", 16},
                                        {"SearchVehicles.png", 7, SearchTool},
                                        {"SavePicture.png", 8},
                                        {"MapType.png", 11}};
    static_assert(std::size(infos) == size_t(MapCommand::Count));
    return infos[size_t(command)];
}

} // namespace

CGeoSorvan::CGeoSorvan(QWidget* parent) : MapWidget(parent)
{
    CGeoVectLayer& points = pointLayer();
    points.SetSpatialRef(u"+proj=longlat +ellps=WGS84 +datum=WGS84 +no_defs"_s);
    points.symbolByLayer = false;
    points.drag = false; // the select tool is on after "clear drawings"
    Run(MapCommand::Pan);
}

CGeoSorvan::~CGeoSorvan() = default;

// Buttons and what they do

void CGeoSorvan::ShowButton(MapCommand command, bool show)
{
    CMapButton*& button = buttons[command];
    if (show == (button != nullptr))
        return;
    if (show) {
        const QLatin1StringView image(infoOf(command).image);
        button = new CMapButton(image, this);
        button->setObjectName(image.chopped(4)); // without ".png"
        button->setCheckable(infoOf(command).tool != 0);
        connect(button, &QAbstractButton::clicked, this, [this, command] { Run(command); });
        // The button of the layers has no action of its own.
        button->setEnabled(command == MapCommand::SearchVehicles ? bool(events.areaSearched)
                                                                 : command != MapCommand::Layers);
        button->show();
    } else {
        delete std::exchange(button, nullptr);
    }
    ReloadTexts();
    OnToolChanged();
    layoutButtons();
}

/// The button of the tool that is on looks so.
void CGeoSorvan::OnToolChanged()
{
    for (const auto& [command, button] : buttons) {
        if (button && button->isCheckable())
            button->setChecked(infoOf(command).tool == int(GetCurTool()));
    }
}

void CGeoSorvan::ReloadTexts()
{
    constexpr quint32 satelliteText = 12;
    for (const auto& [command, button] : buttons) {
        if (!button)
            continue;
        const bool pictures = command == MapCommand::Satellite && satellite;
        button->setText(MapText(pictures ? satelliteText : infoOf(command).text));
        button->setToolTip(button->text());
    }
}

/// In a row, or as many as the window needs, right of the control strip; road map and satellite at the right.
void CGeoSorvan::layoutButtons()
{
    constexpr int left = 100, top = 5, gap = 10;
    int end = width(); // of the first row
    if (CMapButton* mapType = buttons[MapCommand::Satellite]) {
        mapType->move(width() - mapType->width() - 2 * gap, gap);
        end = mapType->x() - gap;
    }
    QPoint place(left, top);
    for (const auto& [command, button] : buttons) {
        if (!button || command == MapCommand::Satellite)
            continue;
        if (place.x() > left && place.x() + button->width() > (place.y() == top ? end : width()))
            place = {left, place.y() + button->height()};
        button->move(place);
        place.rx() += button->width();
    }
}

void CGeoSorvan::Run(MapCommand command)
{
    if (const int tool = infoOf(command).tool)
        return SetTool(PageTool::Create(*this, tool));
    switch (command) {
    case MapCommand::FullView:
        return ShowHome();
    case MapCommand::ClearDrawings:
        SetTool(TOOL_SELECT);
        return TellHost(events.drawingsCleared);
    case MapCommand::SavePicture:
        return savePicture();
    case MapCommand::Satellite:
        satellite = !satellite;
        ReloadTexts();
        emit satelliteChosen(satellite);
        return;
    default:
        return;
    }
}

void CGeoSorvan::savePicture()
{
    const QImage picture = ExportMap(); // alarms may move the map while a name is chosen
    const QString path = chooseFileToSave(MapText(11).remove(u' '), u"jpg"_s);
    QString error;
    if (!path.isEmpty() && !WritePicture(picture, path, &error)) {
        qInfo("%s: %s", qPrintable(path), qPrintable(error));
        showMessage(MapText(105), MapText(0), MessageKind::Notice);
    }
}

void CGeoSorvan::OnToolDone()
{
    const CGeoTools& tool = *GetCurToolObject();
    const int type = tool.GetToolType();
    if (type == ZoomOutTool)
        return ShrinkLevel(GetCurLevel() - 1, PJtoDev(tool.GetPoints().front()));
    std::vector<PointD> places;
    for (const PointD& point : tool.GetPoints())
        places.push_back(PJtoBL(point));
    // Once the tool has ended: what is told of the places may end the page.
    QMetaObject::invokeMethod(
        this, [this, type, places] { useDrawn(type, places); }, Qt::QueuedConnection);
}

void CGeoSorvan::useDrawn(int tool, const std::vector<PointD>& places)
{
    switch (tool) {
    case AreaTool:
        return showArea(places);
    case SearchTool:
        if (const RectB area(places.front(), places.back()); !area.IsEmpty())
            TellHost(events.areaSearched, area);
        return;
    case CircleTool:
    case RectangleTool:
    case PolygonTool:
    case RouteTool:
        return OnDrawToolDone(PageToolType(tool), places);
    default:
        return;
    }
}

void CGeoSorvan::showArea(const std::vector<PointD>& places)
{
    if (places.size() < 2)
        return;
    const QPointer<CGeoSorvan> page(this);
    for (const PointD& place : places) // it can be seen while its size is told
        GetCurToolObject()->AddPoint(BLtoPJ(place));
    FreshToolsDraw();
    const double squareMetres = CGeoAlgorithm::getAreaByLonLat(places.data(), int(places.size()));
    showMessage(fillText(MapText(10), {squareMetres * 1e-6}), MapText(0), MessageKind::Notice);
    if (!page)
        return;
    GetCurToolObject()->Clear();
    FreshToolsDraw();
}

// The view

void CGeoSorvan::ShowHome()
{
    EndZoom();
    if (homeLevel)
        ShowLevelInBL(homeLevel, homePlace);
    else
        ShowBound(BLtoPJ(homeBox));
    homeShown = GetPlace();
    homeSize = size();
}

void CGeoSorvan::SetHomeView(const PointD& place, int level)
{
    if (place.IsNull())
        return;
    homePlace = place;
    homeLevel = level;
    ShowHome();
}

void CGeoSorvan::SetHomeBox(const RectB& area, bool mayStay)
{
    if (!area.valid)
        return;
    EndZoom(); // which may be leading away from home
    const bool stays = mayStay && !IsAtHome();
    homeBox = area;
    homeLevel = 0;
    if (!stays)
        ShowHome();
}

void CGeoSorvan::DoPosition(const PointD& place, int level, int marks)
{
    if (!isOnEarth(place.x, place.y))
        return;
    RemoveAnimate(positionMark);
    EndZoom();
    ShowLevelInBL(level == CurrentLevel ? GetCurLevel() : level, place);
    if (marks > 0) {
        constexpr QRgb blue = 0xFF0000FF, white = 0xFFFFFFFF;
        constexpr int size = 30, cycle = 20;
        auto mark = std::make_unique<CGeoAnimate>(BLtoPJ(place), blue, white, size, cycle);
        mark->SetShowTime(marks);
        AddAnimate(positionMark, std::move(mark));
    }
}

void CGeoSorvan::PanBy(int dx, int dy)
{
    EndZoom();
    const QPoint step = ToMapPixel(QPointF(dx, dy)).toPoint();
    OffsetMap(step.x(), step.y());
}

void CGeoSorvan::OnMapChanged()
{
    emit viewChanged();
    TellHost(events.viewChanged, GetViewInBL());
}

// Points

CGeoVectLayer& CGeoSorvan::pointLayer()
{
    return static_cast<CGeoVectLayer&>(*GetGeoLayerList()->GetLayerByID(CGeoLayerList::decorationId));
}

int CGeoSorvan::AddPointFeature(const PointD& place, int pointType)
{
    CGeoPoint point(place);
    point.symbolStyle.PointStyle = pointType;
    const bool added = pointLayer().AddFeature(point);
    RedrawMap();
    return added ? point.GetGraphID() : -1;
}

void CGeoSorvan::RemovePointFeature(int id)
{
    pointLayer().DeleteFeature(id);
    RedrawMap();
}

void CGeoSorvan::ClearPointFeatures()
{
    pointLayer().GetDataProvider()->RemoveAll();
    RedrawMap();
}

// The window

void CGeoSorvan::mouseMoveEvent(QMouseEvent* event)
{
    MapWidget::mouseMoveEvent(event);
    TellHost(events.mouseMoved, PJtoBL(DevtoPJ(ToMapPixel(event->position()))));
}

/// Every click with "zoom out" counts, also while the last one still moves the map.
void CGeoSorvan::mousePressEvent(QMouseEvent* event)
{
    if (int(GetCurTool()) == ZoomOutTool)
        EndZoom();
    MapWidget::mousePressEvent(event);
}

void CGeoSorvan::mouseDoubleClickEvent(QMouseEvent* event)
{
    const int step = event->button() == Qt::LeftButton ? 1 : event->button() == Qt::RightButton ? -1 : 0;
    if (step && GetCurTool() == TOOL_PAN)
        ShrinkLevel(GetCurLevel() + step, ToMapPixel(event->position()));
    else if (int(GetCurTool()) == ZoomOutTool)
        mousePressEvent(event);
    else
        MapWidget::mouseDoubleClickEvent(event);
}

/// A home view is fitted into the window anew, but not for a note that comes above the map and goes again.
void CGeoSorvan::resizeEvent(QResizeEvent* event)
{
    constexpr int note = 48;
    const bool atHome = IsAtHome();
    MapWidget::resizeEvent(event);
    const QSize change = size() - homeSize;
    if (atHome && std::max(std::abs(change.width()), std::abs(change.height())) > note)
        ShowHome();
    else if (atHome)
        homeShown = GetPlace();
    layoutButtons();
}
