#include "mappage/geo_sorvan.h"

#include <QFileDialog>
#include <QMouseEvent>

#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/vect_layer.h"
#include "mappage/map_button.h"
#include "mappage/tamsel_app.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/geometry/geo_algorithm.h"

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
    return infos[size_t(command)];
}

} // namespace

CGeoSorvan::CGeoSorvan(QWidget* parent) : MapWidget(parent)
{
    CGeoVectLayer& points = pointLayer();
    points.SetSpatialRef(u"+proj=longlat +ellps=WGS84 +datum=WGS84 +no_defs"_s);
    points.symbolByLayer = false;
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
        connect(button, &QAbstractButton::clicked, this, [this, command] { Run(command); });
        // The layer manager is still to come.
        button->setEnabled(command == MapCommand::SearchVehicles ? bool(events.areaSearched)
                                                                 : command != MapCommand::Layers);
        button->show();
    } else {
        delete std::exchange(button, nullptr);
    }
    ReloadTexts();
    layoutButtons();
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
        if (events.drawingsCleared)
            events.drawingsCleared();
        return;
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
    const QString path = chooseFileToSave(MapText(11).remove(u' '), u"jpg"_s);
    QString error;
    if (!path.isEmpty() && !ExportMap(path, &error)) {
        qInfo("%s: %s", qPrintable(path), qPrintable(error));
        showMessage(MapText(105), MapText(0), MessageKind::Notice);
    }
}

void CGeoSorvan::OnToolDone()
{
    const CGeoTools& tool = *GetCurToolObject();
    std::vector<PointD> places;
    for (const PointD& point : tool.GetPoints())
        places.push_back(PJtoBL(point));
    switch (int(tool.GetToolType())) {
    case AreaTool:
        return showArea(places);
    case SearchTool: {
        const RectB area(places.front(), places.back());
        if (!area.IsEmpty() && events.areaSearched)
            events.areaSearched(area);
        return;
    }
    case ZoomOutTool:
        return ShrinkLevel(GetCurLevel() - 1, PJtoDev(tool.GetPoints().front()));
    case CircleTool:
    case RectangleTool:
    case PolygonTool:
    case RouteTool:
        return OnDrawToolDone(PageToolType(tool.GetToolType()), places);
    default:
        return;
    }
}

void CGeoSorvan::showArea(const std::vector<PointD>& places) const
{
    if (places.size() < 2)
        return;
    const double squareMetres = CGeoAlgorithm::getAreaByLonLat(places.data(), int(places.size()));
    showMessage(fillText(MapText(10), {squareMetres * 1e-6}), MapText(0), MessageKind::Notice);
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
}

void CGeoSorvan::SetHomeView(const PointD& place, int level)
{
    homePlace = place;
    homeLevel = level;
    ShowHome();
}

void CGeoSorvan::SetHomeBox(const RectB& area)
{
    homeBox = area;
    homeLevel = 0;
    ShowHome();
}

void CGeoSorvan::DoPosition(const PointD& place, int level, int marks)
{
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
    if (events.viewChanged)
        events.viewChanged(GetViewInBL());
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
    if (events.mouseMoved)
        events.mouseMoved(PJtoBL(DevtoPJ(ToMapPixel(event->position()))));
}

void CGeoSorvan::mouseDoubleClickEvent(QMouseEvent* event)
{
    const int step = event->button() == Qt::LeftButton ? 1 : event->button() == Qt::RightButton ? -1 : 0;
    if (step && GetCurTool() == TOOL_PAN)
        ShrinkLevel(GetCurLevel() + step, ToMapPixel(event->position()));
    else
        MapWidget::mouseDoubleClickEvent(event);
}

void CGeoSorvan::resizeEvent(QResizeEvent* event)
{
    const bool atHome = IsAtHome();
    MapWidget::resizeEvent(event);
    if (atHome)
        ShowHome();
    layoutButtons();
}
