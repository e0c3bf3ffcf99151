#pragma once

#include "mapengine/mapwindow/geo_nav_map_ex.h"
#include "mappage/page_tiles.h"

class CGisMapPage;

/// The overview pane of a map page. It always shows roads, beside satellite pictures too.
class CMapEagleEye : public QWidget
{
    Q_OBJECT

public:
    explicit CMapEagleEye(CGisMapPage& page);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void applyMapType();
    void follow();

    CGisMapPage& page;
    CGeoNavMapEx overview;
    PageTiles tiles{overview};
};
