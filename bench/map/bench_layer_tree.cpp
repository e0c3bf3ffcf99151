// The tree of a theme with 10,000 classes: until it stands (at most 100 ms), and until it has followed a key
// that clears the theme's box, or one class's (at most 10 ms). The best of five rounds, painting included.

#include <algorithm>
#include <chrono>
#include <cstdio>

#include <QApplication>
#include <QKeyEvent>

#include "mapengine/map/themes/value_theme.h"
#include "mapengine/mapwindow/layer_tree.h"
#include "mapengine/mapwindow/map_x_wnd.h"

using namespace Qt::StringLiterals;

namespace {

template <typename Action>
void measure(const char* what, double limit, Action action)
{
    double best = 1e9;
    for (int round = 0; round < 5; ++round) {
        const auto start = std::chrono::steady_clock::now();
        action();
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count());
    }
    std::printf("%-24s %7.2f ms%s\n", what, best, best > limit ? "  TOO LONG" : "");
}

} // namespace

int main(int argc, char* argv[])
{
    QApplication application(argc, argv);
    CGeoRender::InitRenderContext();
    CMapXWnd map;
    auto* theme = map.GetGeoLayerList()->AddLayer(std::make_unique<CGeoIndValueLayer>(map, u"parcels"_s));
    for (int i = 0; i < 10000; ++i)
        theme->AddVal(QString::number(i), u"Parcel %1"_s.arg(i), {.BackColor = QRgb(0xff000000 + i * 997)});

    CLayerTreeCtrl tree(map);
    tree.resize(300, 800);
    tree.show();
    measure("tree", 100, [&] {
        tree.LoadMap();
        tree.expandAll();
        tree.repaint();
    });
    QTreeWidgetItem* layer = tree.topLevelItem(0);
    for (const auto& [what, item] :
         {std::pair("box of the theme", layer), {"box of a class", layer->child(3)}}) {
        tree.setCurrentItem(item);
        measure(what, 10, [&] {
            QKeyEvent space(QEvent::KeyPress, Qt::Key_Space, {});
            QCoreApplication::sendEvent(&tree, &space);
            tree.viewport()->repaint();
        });
    }
}
