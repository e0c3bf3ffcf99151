#pragma once

#include <QFileDialog>
#include <QMessageBox>
#include <QSplitter>

#include "mapengine/map/themes/value_theme.h"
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
        addButton(QStringLiteral("打开 Open"), [this] { openFile(QFileDialog::getOpenFileName(this)); });
        addButton(QStringLiteral("保存 Save"), [this] { saveFile(QFileDialog::getSaveFileName(this)); });
        addButton(QStringLiteral("分组 Group"), [this] { addGroup(); });
        addButton(QStringLiteral("清除 Clear"), [this] { removeCurrent(); });
        connect(&map, &CMapXWnd::viewChanged, &overview,
                [this] { overview.SetCurMapBound(map.GetViewBox()); });
        connect(&map, &CMapXWnd::layerOpened, &overview, [this] {
            if (coming > 0) {
                --coming;
                map.MakeLevelByMapBound();
                map.ShowFullMap();
            }
        });
        tree.setExpandsOnDoubleClick(false);
        connect(&tree, &QTreeWidget::itemDoubleClicked, this, &MapWorkshop::changeStyle);
        map.SetWaterPrintString({});
        map.SetMapBkColor(0xffd6dcce);
        overview.SetMapBkColor(0xffd6dcce);
        resize(size);
        show();
    }

    /// In this window as long as it is empty, else in another one.
    void openFile(const QString& path)
    {
        if (path.isEmpty())
            return;
        if (map.GetGeoLayerList()->GetLayerCount() > 1) {
            auto other = new MapWorkshop(size());
            other->setAttribute(Qt::WA_DeleteOnClose);
            return other->openFile(path);
        }
        const MapPlace before = map.GetPlace();
        QString error;
        if (!tree.LoadMxf(path, &error)) {
            QMessageBox::warning(this, {}, error);
            return;
        }
        setWindowTitle(path);
        overview.LoadMapFile(path);
        if (map.GetPlace() == before) // people who write documents needn't say a place
            coming = map.GetGeoLayerList()->GetLayerCount() - 1;
    }

    void saveFile(const QString& path)
    {
        QString error;
        if (!path.isEmpty() && !tree.SaveMxf(path, &error))
            QMessageBox::warning(this, {}, error);
    }

    CMapXWnd map;
    CLayerTreeCtrl tree{map};

private:
    /// Shows the same document.
    class Overview : public CGeoNavMapEx
    {
    public:
        explicit Overview(CGeoMap& main) : CGeoNavMapEx(main), main(main) {}

    private:
        void OnLayerOpen(CGeoLayer& layer, const QString&) override
        {
            layer.minLevel = 0; // what the map shows from near on is seen here from afar
            MakeLevelByMapBound();
            SetCurMapBound(main.GetViewBox());
        }

        CGeoMap& main;
    };

public:
    Overview overview{map};

private:
    void addGroup()
    {
        for (int n = 1; !tree.AddCatalog(nullptr, QStringLiteral("Group %1").arg(n));)
            ++n;
    }

    /// A group with all its layers, or a layer.
    void removeCurrent()
    {
        QTreeWidgetItem* item = tree.currentItem();
        while (item && CLayerTreeCtrl::GetItemType(item) > CLayerTreeCtrl::Layer)
            item = item->parent();
        const CGeoLayer* layer = item ? tree.GetLayer(item) : nullptr;
        if (item && !(layer && layer->GetLayerID() == CGeoLayerList::decorationId))
            tree.DeleteLayer(item, true);
    }

    /// Opens the style of a layer with features, or of a class of it.
    void changeStyle(const QTreeWidgetItem* item)
    {
        auto* layer = dynamic_cast<CGeoDataLayer*>(tree.GetLayer(item));
        if (!layer)
            return;
        auto* theme = dynamic_cast<CGeoIndValueLayer*>(layer);
        const QString value = CLayerTreeCtrl::GetValue(item);
        const bool isClass = theme && CLayerTreeCtrl::GetItemType(item) == CLayerTreeCtrl::Class;
        SYMBOL_STYLE style = isClass ? theme->GetIndData(value).style : layer->layerStyle;
        const CGeoDataProvider* data = layer->GetDataProvider();
        const FeatureType type = data ? data->GetDataType() : FeatureType::None;
        const bool isPoint = type == FeatureType::Point || type == FeatureType::MultiPoint;
        const bool isLine = type == FeatureType::PolyLine || type == FeatureType::MultiPolyline;
        if (!(isPoint  ? map.UpdateSymbol(style)
              : isLine ? map.UpdateLineType(style)
                       : map.UpdateFillType(style)))
            return;
        if (isClass)
            theme->SetSymbol(value, style);
        else
            layer->layerStyle = style;
        map.RedrawMap();
        tree.viewport()->update();
    }

    void addButton(const QString& text, const std::function<void()>& clicked)
    {
        auto button = new CMapButton(QStringLiteral("MapType.png"), &map);
        button->setText(text);
        button->move(70 + 86 * buttons++, 12);
        connect(button, &QAbstractButton::clicked, this, clicked);
    }

    int buttons = 0;
    int coming = 0; ///< layers of a document without a view, all of which shall show
};
