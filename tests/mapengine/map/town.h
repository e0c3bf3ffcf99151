#pragma once

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/core/vect_layer.h"

/// A small town by a river, with crossing roads and every way to write names. Coordinates are metres, 4000
/// from west to east.
class Town
{
public:
    explicit Town(CGeoMap& map) : map(map)
    {
        using namespace Qt::StringLiterals;
        const LABEL_INFO beside{.FontOffset = 3, .LabelAutoAdjust = true};
        const LABEL_INFO inside{.LabelPos = 0};
        const LABEL_INFO along{.FontAline = true, .LabelDup = false, .LabelRepeat = 80};
        LABEL_INFO scattered = along;
        scattered.LabelScatter = true;
        scattered.FontInterval = 0.8f;
        LABEL_INFO vertical = beside;
        vertical.LabelVertical = true;
        LABEL_INFO twoLines = beside;
        twoLines.LabelSeparator = true;

        fill(u"town"_s, 2006, 3001, inside,
             {{700, 400}, {3050, 300}, {3250, 1500}, {2900, 2150}, {850, 2100}}, u""_s);
        fill(u"park"_s, 2007, 3006, inside, {{900, 1450}, {1500, 1500}, {1480, 1980}, {880, 1950}},
             u"东湖公园"_s);
        CGeoVectLayer* river = add(u"river"_s, 3005, scattered);
        river->layerStyle.LineStyle = 1008;
        line(*river, {{-200, 700}, {700, 250}, {1500, 130}, {2300, 320}, {3100, 60}, {4200, 300}},
             u"清溪河"_s);

        // Streets cross each other whatever layer they lie in.
        CGeoVectLayer* streets = road(u"streets"_s, 1005, 3004, along);
        line(*streets, {{900, 1050}, {1600, 1080}, {2200, 1000}}, u"书院巷"_s);
        line(*streets, {{1150, 1420}, {1180, 900}, {1100, 500}}, u"Mill Lane"_s);
        line(*streets, {{2450, 1950}, {2500, 1200}, {2430, 600}}, u"Station Street"_s);
        CGeoVectLayer* roads = road(u"roads"_s, 1003, 3003, scattered);
        line(*roads, {{800, 1430}, {1500, 1440}, {2200, 1700}, {3000, 1650}, {3700, 1950}}, u"湖滨大道"_s);
        line(*roads, {{2000, 2600}, {1900, 1700}, {2080, 1000}, {1980, 300}, {2100, -200}}, u"中山北路"_s);
        CGeoVectLayer* trunk = road(u"trunk"_s, 1002, 3002, along);
        line(*trunk, {{-200, 1150}, {600, 850}, {1400, 720}, {2300, 800}, {3200, 650}, {4200, 900}},
             u"人民路 Renmin Road"_s);
        CGeoVectLayer* motorway = road(u"motorway"_s, 1001, 3002, along);
        line(*motorway, {{3300, 2600}, {3500, 1800}, {3380, 1000}, {3600, -200}}, u"G91 Motorway"_s);

        CGeoVectLayer* places = add(u"places"_s, 3007, twoLines);
        point(*places, 2650, 1350, u"第一医院"_s, u"First Hospital"_s);
        point(*places, 1300, 1250, u"书院(Academy)"_s, {});
        CGeoVectLayer* towers = add(u"towers"_s, 3004, vertical);
        point(*towers, 2850, 1000, u"望江楼"_s, {});
        point(*towers, 1650, 500, u"水塔"_s, u"北门"_s);
        map.RedrawMap();
    }

    CGeoVectLayer* add(const QString& name, int labelType, const LABEL_INFO& labels)
    {
        CGeoVectLayer* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, name));
        layer->layerStyle.LabelStyle = labelType;
        layer->layerStyle.PointStyle = 5;
        layer->layerStyle.PointWidth = layer->layerStyle.PointHeight = 6;
        layer->layerStyle.FrontColor = 0xff2d3e50;
        layer->labelInfo = labels;
        layer->labelField = QStringLiteral("name"); // not there: features bring their own
        return layer;
    }

private:
    CGeoVectLayer* road(const QString& name, int lineType, int labelType, const LABEL_INFO& labels)
    {
        CGeoVectLayer* layer = add(name, labelType, labels);
        layer->layerStyle.LineStyle = lineType;
        layer->eatchCross = true;
        return layer;
    }

    /// A smooth line through some points.
    static void line(CGeoVectLayer& layer, const std::vector<PointD>& way, const QString& name)
    {
        CCoordSequence points;
        const auto at = [&way](size_t i) { return way[std::min(i, way.size() - 1)]; };
        for (size_t i = 0; i + 1 < way.size(); ++i) {
            const PointD before = at(i ? i - 1 : 0), a = at(i), b = at(i + 1), after = at(i + 2);
            for (double t = 0; t < 1; t += 1 / 16.0) {
                const auto smooth = [t](double p, double q, double r, double s) {
                    return q + t / 2 * (r - p + t * (2 * p - 5 * q + 4 * r - s + t * (3 * (q - r) + s - p)));
                };
                points.insert(smooth(before.x, a.x, b.x, after.x), smooth(before.y, a.y, b.y, after.y));
            }
        }
        points.insert(way.back());
        CGeoPolyLine feature(std::move(points));
        feature.SetLabel(name);
        layer.AddFeature(feature);
    }

    void fill(const QString& layerName, int fillType, int labelType, const LABEL_INFO& labels,
              std::vector<PointD> ring, const QString& name)
    {
        CGeoVectLayer* layer = add(layerName, labelType, labels);
        layer->layerStyle.FillStyle = fillType;
        layer->layerStyle.FrontColor = 0; // no outline
        ring.push_back(ring.front());
        CGeoPolygon feature{CCoordSequence(std::move(ring))};
        feature.SetLabel(name);
        layer->AddFeature(feature);
    }

    static void point(CGeoVectLayer& layer, double x, double y, const QString& first, const QString& second)
    {
        CGeoPoint feature({x, y});
        feature.SetLabel(first);
        feature.SetLabel2(second);
        layer.AddFeature(feature);
    }

    CGeoMap& map;
};
