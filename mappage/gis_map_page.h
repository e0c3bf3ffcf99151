#pragma once

#include <QLabel>

#include "mappage/gis_sorvan.h"
#include "mappage/map_ctrl_tool.h"
#include "mappage/map_cutline.h"
#include "mappage/map_eagle_eye.h"
#include "mappage/map_search_bar.h"
#include "mappage/page_workspace.h"
#include "mappage/panel_button.h"
#include "support/base/background.h"

/// A map page: the map, and the controls that float over it.
class CGisMapPage : public QWidget
{
    Q_OBJECT

public:
    explicit CGisMapPage(QWidget* parent);
    ~CGisMapPage() override;

    CGisSorvan& GetMap() { return map; }

    void SetOptions(const GIS_WND_OPTION& newOptions);
    /// Takes up the map type that all pages have.
    void ApplyMapType();
    /// And the company's own layers.
    void ApplyWorkspace();
    /// Labels the page anew: every window of it gets QEvent::LanguageChange.
    void ReloadTexts();

    /// The levels of the map type.
    int GetMinLevel() const { return minLevel; }
    int GetMaxLevel() const { return maxLevel; }

    /// Looks for places by name in the background; an earlier search is dropped.
    void SearchPlaces(const QString& name);
    void ClearPlaces();
    void ShowPlace(int index);

signals:
    void mapTypeApplied();
    /// The search has ended. What it found is in CGisSorvan::places.
    void placesFound(bool answered);
    /// The address of one of them has come.
    void addressFound(int index);
    void placesCleared();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void endSearch();
    void findAddress(size_t index);
    void placeControls();
    void placeNote();
    void placeScaleBar();

    CGisSorvan map{this};
    PageTiles tiles{map};
    PageWorkspace workspace{map};
    GIS_WND_OPTION options;
    int minLevel = 1;
    int maxLevel = 1;
    bool satellite = false;
    BackgroundRequest search;
    BackgroundRequest addressSearch;
    std::stop_source searchEnd;

    // Over the map, from below
    CMapCtrlTool strip{*this};
    CMapCutline legend{this};
    PanelButton legendButton{QStringLiteral("Legend"), 100, legend, this};
    CMapEagleEye overview{*this};
    PanelButton overviewButton{QStringLiteral("Overview"), 111, overview, this};
    QLabel unreachable{this}; ///< shown while no tile comes, or no server is known for them
    CMapSearchBar searchBar{*this};
};
