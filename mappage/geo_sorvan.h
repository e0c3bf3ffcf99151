#pragma once

#include <map>

#include "mapengine/mapwindow/map_widget.h"
#include "mappage/page_tool.h"
#include "mappage/tamsel.h"

class CGeoVectLayer;
class CMapButton;

/// What the buttons on a map do, in their order on it.
enum class MapCommand
{
    ZoomIn,
    ZoomOut,
    Pan,
    FullView,
    Distance,
    Area,
    Circle,
    Rectangle,
    Polygon,
    Route,
    ClearDrawings,
    Layers,
    SearchVehicles,
    SavePicture,
    Satellite, ///< or back to the road map; its button names what is shown
    Count      ///< of the others
};

/// The map window of a page: its buttons and what they do, its home view, and marks on it. What it shows of
/// vehicles is added by CGisSorvan.
class CGeoSorvan : public MapWidget
{
    Q_OBJECT

public:
    explicit CGeoSorvan(QWidget* parent);
    ~CGeoSorvan() override;

    GisEventCallBack events;

    void ShowButton(MapCommand command, bool show);
    void Run(MapCommand command);
    /// Labels the buttons in the present language.
    void ReloadTexts();

    /// Shows a place in signed degrees and marks it so many times.
    void DoPosition(const PointD& place, int level, int marks);
    void SetHomeView(const PointD& place, int level);
    /// With mayStay set, a map that has been moved from its home is not taken there.
    void SetHomeBox(const RectB& area, bool mayStay = false);
    void ShowHome();
    /// Nothing has moved the map since it showed its home.
    bool IsAtHome() const { return GetPlace() == homeShown; }
    /// Moves the picture by window pixels.
    void PanBy(int dx, int dy);
    /// What the window shows, in signed degrees.
    RectB GetViewInBL() const { return PJtoBL(GetViewBox()); }

    int AddPointFeature(const PointD& place, int pointType);
    void RemovePointFeature(int id);
    void ClearPointFeatures();

signals:
    /// The map shows another place or level.
    void viewChanged();
    /// The button for road map and satellite pictures was pressed.
    void satelliteChosen(bool satellite);

protected:
    /// One of the tools that draw fences and routes has collected its points.
    virtual void OnDrawToolDone(PageToolType /*tool*/, const std::vector<PointD>& /*places*/) {}

    void OnMapChanged() override;
    void OnToolDone() override;
    void OnToolChanged() override;

    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void layoutButtons();
    void useDrawn(int tool, const std::vector<PointD>& places);
    void showArea(const std::vector<PointD>& places);
    void savePicture();
    CGeoVectLayer& pointLayer();

    std::map<MapCommand, CMapButton*> buttons; ///< those that are shown
    bool satellite = false;                    ///< its pictures are shown
    PointD homePlace;
    int homeLevel = 0; ///< 0: the home is a box
    RectB homeBox;
    MapPlace homeShown;
    QSize homeSize; ///< of the window then
};
