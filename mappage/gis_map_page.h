#pragma once

#include <QLabel>

#include "mappage/gis_sorvan.h"
#include "support/base/background.h"

class CGeoTileLayer;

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

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void placeNote();

    CGisSorvan map{this};
    QLabel unreachable{this}; ///< shown while no tile comes
    CGeoTileLayer* tiles;
    CGeoTileLayer* names; ///< over them
    GIS_WND_OPTION options;
    int minLevel = 1;
    int maxLevel = 1;
    bool satellite = false;
    BackgroundRequest search;
};
