#include "program/views/log_map.h"

#include "mappage/tamsel.h"
#include "program/controls/texts.h"

CDlgLogMap::CDlgLogMap(QWidget* parent) : CCuDialog(parent)
{
    resize(760, 560);
    ReloadTexts();
}

void CDlgLogMap::ReloadTexts()
{
    setWindowTitle(LoadText(1351));
}

void CDlgLogMap::ShowPosition(const LogPosition& place)
{
    constexpr int alarmSymbol = 9910063, streetLevel = 20;
    GisClearPoint(map, 0, true);
    const PointD position =
        GisGetOffSetCoord(place.Longitude, place.Latitude, place.LongitudeDir, place.LatitudeDir);
    GisAddPoint(map, position, alarmSymbol);
    GisDoPosition(map, position, streetLevel);
}

void CDlgLogMap::showClicked(const LogPosition& place, bool twice)
{
    if (twice && !isVisible()) {
        show(); // first: the map must know its size
        raise();
    }
    if (isVisible())
        ShowPosition(place);
}

void CDlgLogMap::showEvent(QShowEvent* event)
{
    if (!map) {
        map = GisCreateSorvan(this);
        GisSetSorvanOpction(map, {});
    }
    CCuDialog::showEvent(event);
}

void CDlgLogMap::resizeEvent(QResizeEvent*)
{
    GisMoveSorvan(map, rect());
}

void CDlgLogMap::closeEvent(QCloseEvent* event)
{
    GisClearPoint(map, 0, true);
    CCuDialog::closeEvent(event);
}
