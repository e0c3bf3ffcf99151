// Drawings for CAD programs, read back by two other programs.

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include <ogrsf_frmts.h>

#include "support/base/files.h"
#include "support/base/text.h"
#include "tests/mapengine/map/map_on_paper.h"
#include "tests/mapengine/map/town.h"
#include "tests/mapengine/map_dxf.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {
struct Shape
{
    QString text;
    QString style; ///< as the reader describes it
    std::unique_ptr<OGRGeometry> geometry;
};
/// What GDAL finds in each layer of a drawing.
using Drawing = std::map<QString, std::vector<Shape>>;

Drawing read(const QString& path)
{
    GDALAllRegister();
    Drawing drawing;
    const GDALDatasetUniquePtr file(GDALDataset::Open(path.toUtf8(), GDAL_OF_VECTOR));
    if (!file || file->GetLayerCount() != 1)
        return drawing;
    for (const auto& feature : file->GetLayer(0)) {
        const char* style = feature->GetStyleString();
        drawing[QString::fromUtf8(feature->GetFieldAsString("Layer"))].push_back(
            {QString::fromUtf8(feature->GetFieldAsString("Text")), QString::fromUtf8(style ? style : ""),
             std::unique_ptr<OGRGeometry>(feature->StealGeometry())});
    }
    return drawing;
}

/// What a strict reader says about a drawing, which a script calls "doc".
QString ask(const QString& path, const QString& script)
{
    QProcess python;
    // The system's own, whose packages the test installs.
    python.start(u"/usr/bin/python3"_s,
                 {u"-c"_s, u"import sys, ezdxf\ndoc = ezdxf.readfile(sys.argv[1])\n"_s + script, path});
    if (!python.waitForFinished(60000) || python.exitCode() != 0)
        return u"unreadable: "_s + QString::fromUtf8(python.readAllStandardError());
    return QString::fromUtf8(python.readAllStandardOutput()).trimmed();
}

QString audit(const QString& path)
{
    return ask(path, u"print(*(error.message for error in doc.audit().errors))"_s);
}

class Builder : public CDxfBuilder
{
public:
    using CDxfBuilder::FitLablePos;
    using CDxfBuilder::GetACADColor;
    using CDxfBuilder::GetLineStringAlineSep;
};
} // namespace

class DxfTest : public Test
{
    Q_OBJECT

private slots:
    void anEmptyDrawing();
    void aTown();
    void aTownCutByABound();
    void layersOfOtherSystems();
    void awkwardNames();
    void aDiskThatRefuses();
    void colors();
    void namesAlongLines();
    void namesFindRoom();

private:
    QString path(const QString& name) const { return folder.filePath(name); }
    QTemporaryDir folder;
};

void DxfTest::anEmptyDrawing()
{
    CDxfBuilder builder;
    QVERIFY(builder.WriteDxf(path(u"empty.dxf"_s)));
    QCOMPARE(audit(path(u"empty.dxf"_s)), QString());
    builder.SetBound({100, 200, 500, 400});
    QVERIFY(builder.WriteDxf(path(u"view.dxf"_s)));
    QCOMPARE(audit(path(u"view.dxf"_s)), QString());
    QVERIFY(readFile(path(u"view.dxf"_s)).value_or(QByteArray()).contains(" 12\n300.0\n 22\n300.0\n"));
}

void DxfTest::aTown()
{
    MapOnPaper map({800, 520});
    Town town(map);
    CGeoVectLayer* streets = static_cast<CGeoVectLayer*>(map.GetGeoLayerList()->GetLayerByName(u"streets"_s));
    streets->layerStyle.LineStyle = 2;
    streets->layerStyle.LineWidth = 2.5f;
    streets->layerStyle.FrontColor = 0xffff0000;
    MapDxf dxf(map);
    dxf.SetMapScale(5000);
    QVERIFY(dxf.WriteDxf(path(u"town.dxf"_s)));
    QCOMPARE(audit(path(u"town.dxf"_s)), QString());

    const Drawing drawing = read(path(u"town.dxf"_s));
    const auto& found = drawing.at(u"streets"_s);
    QCOMPARE(found.size(), 3U);
    QVERIFY2(found[0].style.startsWith(u"PEN(c:#ff0000"_s), qPrintable(found[0].style));
    QCOMPARE(
        ask(path(u"town.dxf"_s),
            u"layer = doc.layers.get('streets')\n"
            "print(layer.dxf.color, layer.dxf.linetype, doc.linetypes.get('DASHED').pattern_tags.compile(),\n"
            "      {e.dxf.const_width for e in doc.query('LWPOLYLINE[layer==\"streets\"]')})"_s),
        u"1 DASHED (12.7, 6.35) {2.5}"_s);
    CGeoDataSets rows = streets->SearchAllFeature();
    for (const Shape& shape : found) {
        const CCoordSequence& points = static_cast<const CGeoPolyLine*>(rows.GetNext())->GetCoordPairs();
        const OGRLineString* line = shape.geometry->toLineString();
        QCOMPARE(line->getNumPoints(), points.getSize());
        for (int i = 0; i < points.getSize(); ++i)
            QCOMPARE(PointD(line->getX(i), line->getY(i)), points.getAt(i)); // to the last bit
    }
    QStringList names;
    for (const Shape& shape : drawing.at(u"places_注记"_s))
        names << shape.text;
    QVERIFY2(names.contains(u"第一医院"_s) && names.contains(u"First Hospital"_s),
             qPrintable(names.join(u' ')));
    // Letter by letter along the road.
    QString letters;
    for (const Shape& shape : drawing.at(u"trunk_注记"_s))
        letters += shape.text.isEmpty() ? u" "_s : shape.text;
    QVERIFY2(letters.startsWith(u"人民路"_s), qPrintable(letters));
}

void DxfTest::aTownCutByABound()
{
    MapOnPaper map({800, 520});
    Town town(map);
    const RectB bound(1000, 500, 2300, 1500); // marks of places are 10 wide
    MapDxf dxf(map);
    dxf.SetBound(bound);
    QVERIFY(dxf.WriteDxf(path(u"cut.dxf"_s)));
    QCOMPARE(audit(path(u"cut.dxf"_s)), QString());
    const Drawing drawing = read(path(u"cut.dxf"_s));
    for (const auto& [layer, shapes] : drawing) {
        for (const Shape& shape : shapes) {
            OGREnvelope box;
            shape.geometry->getEnvelope(&box);
            QVERIFY2(RectB(990, 490, 2310, 1510).ContainRect({box.MinX, box.MinY, box.MaxX, box.MaxY}),
                     qPrintable(layer));
        }
    }
    QCOMPARE(drawing.at(u"FRAME"_s).size(), 1U);
    QVERIFY(!drawing.contains(u"motorway"_s));
    // The town lies all around the bound, the park reaches into it.
    OGREnvelope box;
    drawing.at(u"town"_s).at(0).geometry->getEnvelope(&box);
    QCOMPARE(RectB(box.MinX, box.MinY, box.MaxX, box.MaxY), bound);
    QCOMPARE(drawing.at(u"park"_s).size(), 1U);

    // A line that leaves and comes back is two.
    MapOnPaper other({100, 100});
    auto* lines = other.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(other, u"lines"_s));
    CGeoPolyLine line(CCoordSequence({{10, 10}, {10, 200}, {20, 200}, {20, 10}}));
    lines->AddFeature(line);
    CGeoPolyLine outside(CCoordSequence({{-10, 10}, {-10, 200}}));
    lines->AddFeature(outside);
    MapDxf cut(other);
    cut.SetBound({0, 0, 100, 100});
    QVERIFY(cut.WriteDxf(path(u"lines.dxf"_s)));
    QCOMPARE(read(path(u"lines.dxf"_s)).at(u"lines"_s).size(), 2U);
}

void DxfTest::layersOfOtherSystems()
{
    MapOnPaper map({100, 100});
    map.SetProject(CProjection::CreateProjection(900913)->GetDefinition());
    CGeoVectLayer* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(
        map, u"degrees"_s, CProjection::CreateProjection(4326)->GetDefinition()));
    CGeoPoint point({113, 23});
    layer->AddFeature(point);
    MapDxf dxf(map);
    QVERIFY(dxf.WriteDxf(path(u"degrees.dxf"_s)));
    const Drawing drawing = read(path(u"degrees.dxf"_s));
    OGREnvelope box;
    drawing.at(u"degrees"_s).at(0).geometry->getEnvelope(&box);
    QVERIFY(std::abs((box.MinX + box.MaxX) / 2 - 12579102.4) < 1);
    QVERIFY(std::abs((box.MinY + box.MaxY) / 2 - 2632018.6) < 1);
}

void DxfTest::awkwardNames()
{
    MapOnPaper map({100, 100});
    const QStringList names = {u"roads/old: *"_s, u"ROADS_old_ *"_s, u"0"_s,     u""_s,
                               u"街道 한"_s,      u"a^b"_s,          u"100%%%"_s};
    for (const QString& name : names) {
        auto* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, name));
        CGeoPoint point({double(layer->GetLayerID()) * 10000, 0});
        point.SetLabel(u"two\nlines, 한국"_s);
        if (name == "a^b"_L1)
            point.SetLabel(u"5% 10%%d ^J"_s); // commands of CAD programs
        layer->AddFeature(point);
    }
    MapDxf dxf(map);
    QVERIFY(dxf.WriteDxf(path(u"names.dxf"_s)));
    QCOMPARE(audit(path(u"names.dxf"_s)), QString());
    const Drawing drawing = read(path(u"names.dxf"_s));
    QCOMPARE(drawing.size(), size_t(names.size()) * 2); // each has its own, and one for its names
    QVERIFY(drawing.contains(u"roads_old_ _"_s));
    QCOMPARE(drawing.at(u"roads_old_ __注记"_s).at(0).text, u"two lines, \\U+D55C\\U+AD6D"_s);
    const auto commands = std::ranges::find_if(
        drawing, [](const auto& layer) { return layer.first.startsWith("a^"_L1) && layer.first.size() > 4; });
    QVERIFY(commands != drawing.end());
    QCOMPARE(commands->second.at(0).text, u"5% 10%\\U+0025d ^J"_s);
}

void DxfTest::aDiskThatRefuses()
{
    CDxfBuilder builder;
    QString error;
    QVERIFY(!builder.WriteDxf(path(u"missing/town.dxf"_s), &error));
    QVERIFY(!error.isEmpty());
}

void DxfTest::colors()
{
    const std::pair<uint32_t, int> cases[] = {{0xffff0000, 1},  {0xffffffff, 7},   {0xff000000, 7},
                                              {0xff010101, 0},  {0xff808080, 9},   {0x00ff3f00, 20},
                                              {0xffffaaaa, 11}, {0xff333333, 250}, {0xff0000bd, 172}};
    for (const auto& [color, index] : cases)
        QVERIFY2(Builder::GetACADColor(color) == index,
                 qPrintable(u"%1: %2"_s.arg(color, 0, 16).arg(Builder::GetACADColor(color))));
}

void DxfTest::namesAlongLines()
{
    // At 1:1000 a character is 3 m high and takes 4 m.
    const Builder builder;
    std::vector<DXF_LABEL> labels;
    const CCoordSequence line({{0, 0}, {1000, 0}});
    QVERIFY(!builder.GetLineStringAlineSep({}, QString(65, u'a'), line, labels));
    QVERIFY(!builder.GetLineStringAlineSep({}, u"abc"_s, CCoordSequence({{0, 0}, {11, 0}}), labels));
    QVERIFY(builder.GetLineStringAlineSep({}, u"abc"_s, line, labels));
    QCOMPARE(labels.size(), 5U); // every 200 m
    QCOMPARE(labels[0].characters[0].box, RectB(94 - 1.5, -1.5, 94 + 1.5, 1.5));
    QVERIFY(!labels[0].reversed);
    QCOMPARE(labels[0].characters[0].point, PointD(92.5, -1.5));

    labels.clear();
    QVERIFY(builder.GetLineStringAlineSep({}, u"abc"_s, CCoordSequence({{20, 0}, {0, 0}}), labels));
    QCOMPARE(labels.size(), 1U);
    QVERIFY(labels[0].reversed && std::abs(labels[0].characters[0].angle) < 1e-9);
}

void DxfTest::namesFindRoom()
{
    MapOnPaper map({100, 100});
    auto* layer = map.GetGeoLayerList()->AddLayer(CGeoVectLayer::CreateMemLayer(map, u"places"_s));
    for (const QString& name : {u"first"_s, u"second"_s}) {
        CGeoPoint point({0, 0});
        point.SetLabel(name);
        layer->AddFeature(point);
    }
    const auto written = [&](const QString& file) {
        MapDxf dxf(map);
        return dxf.WriteDxf(path(file)) ? read(path(file)).at(u"places_注记"_s).size() : 0;
    };
    QCOMPARE(written(u"one.dxf"_s), 1U);
    layer->labelInfo.LabelAutoAdjust = true;
    QCOMPARE(written(u"both.dxf"_s), 2U);
}

QTEST_MAIN(DxfTest)
#include "tst_dxf.moc"
