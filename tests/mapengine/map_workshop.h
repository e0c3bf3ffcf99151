#pragma once

#include <QSplitter>

#include "mapengine/mapwindow/geo_nav_map_ex.h"
#include "mapengine/mapwindow/layer_tree.h"
#include "mapengine/mapwindow/map_button.h"
#include "mapengine/mapwindow/map_x_wnd.h"

/// A window as other programs may build it of the map engine's: a map with its control and buttons, beside it
/// the tree of its layers and an overview.
class MapWorkshop : public QSplitter
{
public:
    explicit MapWorkshop(const QSize& size = {1100, 700})
    {
        auto side = new QSplitter(Qt::Vertical);
        side->addWidget(&tree);
        side->addWidget(&overview);
        side->setSizes({500, 200});
        addWidget(side);
        addWidget(&map);
        setSizes({300, 800});

        map.SetNavCtrl({12, 12}, true);
        addButton(u"Layers.png", [this] { tree.AddCatalog(nullptr, QStringLiteral("Group")); });
        addButton(u"Clear.png", [this] {
            if (tree.currentItem())
                tree.DeleteLayer(tree.currentItem(), true);
        });
        connect(&map, &CMapXWnd::viewChanged, &overview,
                [this] { overview.SetCurMapBound(map.GetViewBox()); });
        map.SetWaterPrintString({});
        map.SetMapBkColor(0xffd6dcce);
        overview.SetMapBkColor(0xffd6dcce);
        resize(size);
        show();
    }

    CMapXWnd map;
    CLayerTreeCtrl tree{map};
    CGeoNavMapEx overview{map};

private:
    void addButton(QStringView image, const std::function<void()>& clicked)
    {
        auto button = new CMapButton(image.toString(), &map);
        button->move(70 + 36 * buttons++, 12);
        connect(button, &QAbstractButton::clicked, this, clicked);
    }

    int buttons = 0;
};
