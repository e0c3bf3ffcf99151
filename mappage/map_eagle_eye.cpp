/*
 * Keeps a small second map in step with the page's map: a new map type brings new tiles, and each
 * change of view moves the pane to the page's view box.
 */
#include "mappage/map_eagle_eye.h"

#include <QPainter>

#include "mappage/gis_map_page.h"
#include "mappage/tamsel_app.h"

namespace {

constexpr int border = 6;
constexpr QRgb ground = 0xFFF3F4F5;

} // namespace

CMapEagleEye::CMapEagleEye(CGisMapPage& page) : QWidget(&page), page(page), overview(page.GetMap(), this)
{
    hide();
    resize(195, 130);
    overview.SetMapBkColor(ground);
    connect(&page, &CGisMapPage::mapTypeApplied, this, &CMapEagleEye::applyMapType);
    connect(&page.GetMap(), &CGeoSorvan::viewChanged, this, &CMapEagleEye::follow);
}

void CMapEagleEye::applyMapType()
{
    MapSource source = ChooseOverviewSource(CTamselApp::GetInstance().GetOptions());
    // A source without tiles, as for the platform's own map without a server, is replaced by the
    // blank map.
    tiles.Show(source.tiles ? std::move(source) : BlankMap());
    follow();
}

void CMapEagleEye::follow()
{
    overview.SetCurMapBound(page.GetMap().GetViewBox());
}

void CMapEagleEye::resizeEvent(QResizeEvent*)
{
    // Leaves 6 pixels free at left and top, where paintEvent draws its lines at 0 and 4.
    overview.setGeometry(rect().adjusted(border, border, 0, 0));
}

void CMapEagleEye::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), QColor(ground));
    painter.setPen(QColor(0x8D9EAE));
    for (const int inset : {0, border - 2}) {
        painter.drawLine(inset, inset, inset, height());
        painter.drawLine(inset, inset, width(), inset);
    }
}
