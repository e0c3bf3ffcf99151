// Symbol libraries, and what is drawn with their styles beyond what the kept pictures show.

#include <QColor>
#include <QDir>
#include <QTemporaryDir>

#include "mapengine/render/geo_render.h"
#include "mapengine/render/line_offset.h"
#include "mapengine/render/marker_line.h"
#include "mapengine/render/symbol_reader.h"
#include "support/base/bytes.h"
#include "support/base/files.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QRgb red = 0xffff0000, blue = 0xff0000ff;

QByteArray field(const QString& text)
{
    return QByteArray(reinterpret_cast<const char*>(text.utf16()), text.size() * 2).leftJustified(64, '\0');
}

/// A symbol file with one solid line of that colour for each id.
QByteArray lineFile(int32_t scale, std::initializer_list<uint32_t> ids, QRgb color = red)
{
    ByteWriter file;
    file.write(uint32_t(0));
    file.write(field(u"test"_s));
    file.write(scale);
    for (const uint32_t id : ids) {
        file.write(uint8_t(2));
        file.write(id);
        file.write(field(u"line %1"_s.arg(id)));
        file.write(uint16_t(1));
        file.write(uint8_t(1));
        file.write(uint8_t(10));
        file.write(uint8_t(0));
        file.write(int16_t(0));
        file.write(uint8_t(0));
        file.write(color);
        file.write(uint32_t(0));
    }
    return file.bytes();
}

QPoint size(CGeoRender& render)
{
    const QImage picture = render.GetRender()->GetImage();
    QRect area;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (qAlpha(picture.pixel(x, y)) > 130)
                area |= QRect(x, y, 1, 1);
    return {area.width(), area.height()};
}

QRgb pixel(CGeoRender& render, int x, int y)
{
    return render.GetRender()->GetImage().pixel(x, y);
}

} // namespace

class SymbolsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanup();
    void scales();
    void lookup();
    void folders();
    void reload();
    void damagedFiles();
    void colors();
    void fills();
    void points();
    void markers();
    void offsets();
    void labels();

private:
    QTemporaryDir folder;
    const QString longName = QString(100, u'a');
};

void SymbolsTest::initTestCase()
{
    const QDir root(folder.path());
    QVERIFY(root.mkpath(u"town/day"_s) && root.mkpath(u"路网/shape"_s) && root.mkpath(longName));
    QVERIFY(writeFile(root.filePath(u"common.sl"_s), lineFile(0, {1001})));
    QVERIFY(writeFile(root.filePath(u"town/a.SL"_s), lineFile(50000, {1002, 1003})));
    QVERIFY(writeFile(root.filePath(u"town/b.sl"_s), lineFile(50000, {1002}, blue)));
    QVERIFY(writeFile(root.filePath(u"town/day/c.sl"_s), lineFile(0, {1002}, blue)));
    QVERIFY(writeFile(root.filePath(u"路网/a.sl"_s), lineFile(0, {1002}, blue)));
    cleanup();
}

/// The next test begins with the common files alone.
void SymbolsTest::cleanup()
{
    CRenderManager::DeleteObject();
    CRenderManager::SetDpi(96, 96);
    CRenderManager::GetRenderManager().InitRoot(folder.path() + u'\\');
}

void SymbolsTest::scales()
{
    for (const auto& [scale, index] : {std::pair(0, -1),
                                       {-5, -1},
                                       {200000000, -1},
                                       {100000000, 0},
                                       {60000, 12},
                                       {50000, 13},
                                       {15000, 15},
                                       {10, 26},
                                       {5, 26},
                                       {2, 26},
                                       {1, -1}})
        QCOMPARE(CRenderManager::GetIndexByScale(scale), index);
    QCOMPARE(CRenderManager::GetScaleNameByIndex(14), u"1:2.5万"_s);
    QCOMPARE(CRenderManager::GetScaleNameByIndex(28), u"不限制"_s);
}

void SymbolsTest::lookup()
{
    CRenderManager& manager = CRenderManager::GetRenderManager();
    QVERIFY(manager.Load(u"town"_s));
    const auto colorOf = [&](uint32_t id, int scale) {
        return manager.GetLineType(id, scale)->parts[0].penColor;
    };
    QCOMPARE(manager.GetLineType(1001, 5000)->name, u"line 1001"_s);
    QCOMPARE(colorOf(1002, 50000), red);  // the first file counts
    QCOMPARE(colorOf(1002, 20000), red);  // the next smaller scale that has it
    QCOMPARE(colorOf(1002, 60000), blue); // any scale
    QCOMPARE(manager.GetLineType(1003, 60000)->id, 1u);
    QCOMPARE(manager.GetLineType(5, 1000)->id, 1u);
    QVERIFY(!manager.GetLineType(uint32_t(-1), 1000));
    QVERIFY(!manager.GetShape(1001));
}

void SymbolsTest::folders()
{
    CRenderManager& manager = CRenderManager::GetRenderManager();
    QCOMPARE(manager.GetSymbolLibName(), u"system"_s);
    QVERIFY(manager.Load(u"路网"_s));
    QCOMPARE(manager.GetLineType(1002, 0)->parts[0].penColor, blue);
    for (const QString& path : {u"../town"_s, u"town/day"_s, u".."_s, folder.filePath(u"town"_s)}) {
        QVERIFY(!manager.Load(path));
        QCOMPARE(manager.GetSymbolLibName(), u"路网"_s);
    }
    QVERIFY(manager.Load({})); // the common files alone
    QCOMPARE(manager.GetLineType(1002, 0)->id, 1u);
    QCOMPARE(manager.GetSymbolLibName(), u"路网"_s);
    QVERIFY(!manager.Load(u"missing"_s));
    QVERIFY(manager.Load(longName));
    QVERIFY(manager.Load(u"town"_s, u"day"_s));
    QCOMPARE(manager.GetLineType(1003, 50000)->id, 1u);
}

/// A renderer keeps drawing with a style that its library has let go, and takes the new one with the next
/// feature.
void SymbolsTest::reload()
{
    CRenderManager& manager = CRenderManager::GetRenderManager();
    manager.Load(u"town"_s);
    CGeoRender render;
    QVERIFY(render.CreateRender(20, 20));
    const std::array line = {QPointF(0, 10), QPointF(20, 10)};
    render.UpdateLineStyle({.LineStyle = 1002}, 50000);
    manager.Load(u"路网"_s);
    render.DrawLines(line);
    QCOMPARE(pixel(render, 10, 10), red);
    render.UpdateLineStyle({.LineStyle = 1002}, 50000);
    render.DrawLines(line);
    QCOMPARE(pixel(render, 10, 10), blue);

    // A style stays when only the scale changes.
    manager.Load(u"town"_s);
    render.UpdateLineStyle({.LineStyle = 1002}, 50000);
    render.UpdateLineStyle({.LineStyle = 1002}, 60000);
    render.DrawLines(line);
    QCOMPARE(pixel(render, 10, 10), red);
}

void SymbolsTest::damagedFiles()
{
    // An unknown record is one skipped byte; a part of unknown length ends the file, but what was read stays.
    QByteArray file = lineFile(0, {1001, 1002, 1003});
    const qsizetype record = (file.size() - 72) / 3;
    file.insert(72, "\x09\x00", 2);
    file[72 + 2 + record + 1 + 4 + 64 + 2] = 77;
    CSymbolLib library;
    readSymbols(file, library);
    QCOMPARE(library.lineTypes.size(), 2u);
    QCOMPARE((library.lineTypes[{1001, 0}]->parts.size()), 1u);
    QCOMPARE((library.lineTypes[{1002, 0}]->parts.size()), 0u);

    // A bitmap that is none costs its own bytes only.
    ByteWriter shapes;
    shapes.write(uint32_t(0));
    shapes.write(field({}));
    shapes.write(uint32_t(1001));
    shapes.write(field(u"damaged"_s));
    shapes.write(uint16_t(2));
    shapes.write(uint8_t(7));
    shapes.write(uint32_t(3));
    shapes.write(QByteArray("abc"));
    shapes.write(uint32_t(1));
    shapes.write(uint8_t(2));
    shapes.write(12.5f);
    shapes.write(uint8_t(1));
    readShapes(shapes.bytes(), library);
    QCOMPARE(library.GetShape(1001)->bounds, QRectF(-12.5, -12.5, 25, 25));
}

void SymbolsTest::colors()
{
    const CColorBand band({red, blue, 0xff00ff00});
    QCOMPARE(band.getColor(5), 0xff00ff00);
    QCOMPARE(band.getColor(0.5), blue);
    QCOMPARE(band.getColor(2.0), 0xff00ff00);
    QCOMPARE(band.getColor(-0.1), 0u);
    QCOMPARE(CColorBand(std::vector<QRgb>()).getColor(1), 0u);
    for (int i = 0; i < 50; ++i) {
        const QColor color(CRenderManager::GetRenderManager().GetColorBand(1, 0)->getColor(i));
        QVERIFY(color.hsvSaturationF() > 0.13 && color.hsvSaturationF() < 0.31 && color.valueF() > 0.98);
    }
    QCOMPARE(qAlpha(CColorBand({5, 5}, {1, 1}, {2, 2}).getColor(0)), 255); // one colour only
    QCOMPARE(ColorFromHSV(120, 1, 1), 0xff00ff00);
    QCOMPARE(ColorFromHSV(0, 0, 1), 0xffffffff);
    QCOMPARE(ColorFromCMYK(255, 0, 0, 0), 0xff00ffff);
}

void SymbolsTest::fills()
{
    CGeoRender render;
    QVERIFY(render.CreateRender(40, 40));
    const QRectF all(0, 0, 40, 40);
    const auto fill = [&](int type, outerline_e shown, QRgb back = 0x80ffffff) {
        render.ClearRender();
        render.SetOutlineMode(shown);
        render.UpdateFillStyle({.FillStyle = type, .FrontColor = blue, .BackColor = back});
        render.BeginPath();
        render.AddPolygonPath(std::array{all.topLeft(), all.topRight(), all.bottomRight(), all.bottomLeft()});
        render.FillPath(all);
    };
    fill(1, OutlineBoth);
    QCOMPARE(qAlpha(pixel(render, 20, 20)), 128); // painted once
    fill(1, OutlineCasing);
    QCOMPARE(pixel(render, 20, 20), 0u);
    render.FillRect(all); // whatever is shown
    QVERIFY(pixel(render, 20, 20) != 0);

    // Dots on a translucent ground mark what is selected.
    fill(2, OutlineBoth);
    int dots = 0;
    for (int y = 0; y < 16; ++y)
        for (int x = 0; x < 8; ++x)
            dots += pixel(render, x, y) == red;
    QCOMPARE(dots, 2);
}

void SymbolsTest::points()
{
    CGeoRender render;
    QVERIFY(render.CreateRender(60, 60));
    const auto draw = [&](Align_Type align = AlignCenter) {
        render.ClearRender();
        render.DrawPoint({30, 30}, 0, align);
        return size(render);
    };
    QCOMPARE(draw(), QPoint(16, 16));
    QCOMPARE(draw(AlignBottomRight), QPoint(16, 16));
    QCOMPARE(pixel(render, 15, 22), 0xff000000);
    QCOMPARE(pixel(render, 31, 22), 0u);
    render.SetMode(1);
    render.SetRatio(0.5);
    QCOMPARE(draw(), QPoint(8, 8));
    render.SetMode(0);
    QVERIFY(!render.GetPointBound());

    // A symbol that was enlarged for a while has its old size again, however often.
    CRenderManager::GetRenderManager().InitRoot(QStringLiteral(SYMBOL_ROOT));
    CRenderManager::GetRenderManager().Load(u"every_kind"_s);
    render.SetPointType(2001, 0);
    QCOMPARE(draw(), QPoint(12, 12)); // 13, with half a pixel at each edge
    render.UpdatePointSize(3);
    QCOMPARE(draw(), QPoint(40, 40));
    render.UnUpdatePointSize(3);
    for (int i = 0; i < 100; ++i) {
        render.UpdatePointSize(0.1);
        render.UnUpdatePointSize(0.1);
    }
    QCOMPARE(draw(), QPoint(12, 12));
    render.SetPointType(2034, 0);
    QVERIFY(render.GetPointBound()->height() > 8);
    render.SetPointType(2006, 0); // a part at a smaller scale takes as much room as its shape
    QVERIFY(std::abs(render.GetCurPointSize() - 12) < 0.5);
}

void SymbolsTest::markers()
{
    // 48 pixels drawn, 48 pixels not
    CGeoLineType::Part part;
    part.commands = {CShape::Line{12.7f, 0}, CShape::Move{12.7f, 0}};
    const auto lay = [&](const QPolygonF& line) {
        std::vector<QPolygonF> lines;
        layMarkers(
            line, part,
            [&](const std::vector<QPolygonF>& more) { lines.insert(lines.end(), more.begin(), more.end()); },
            [](const CShape::Placement&, const QPointF&, const QPointF&) {});
        return lines;
    };
    const QPolygonF corner{{0, 0}, {30, 0}, {30, 0}, {30, 100}}; // with a repeated point
    const auto compare = [](const std::vector<QPolygonF>& lines, const std::vector<QPolygonF>& expected) {
        QCOMPARE(lines.size(), expected.size());
        for (size_t i = 0; i < lines.size(); ++i) {
            QCOMPARE(lines[i].size(), expected[i].size());
            for (qsizetype j = 0; j < lines[i].size(); ++j)
                QVERIFY(QLineF(lines[i][j], expected[i][j]).length() < 0.01);
        }
    };
    compare(lay(corner), {{{0, 0}, {30, 0}, {30, 18}}, {{30, 66}, {30, 100}}});
    part.direction = CGeoLineType::Part::Once;
    compare(lay(corner), {{{0, 0}, {30, 0}, {30, 18}}});
    part.direction = CGeoLineType::Part::OnceFromEnd;
    compare(lay(corner), {{{30, 100}, {30, 52}}});

    // One drawing without length is laid once instead of for ever.
    part.direction = CGeoLineType::Part::Repeated;
    part.commands = {CShape::Line{0, 1}, CShape::Line{0, -1}};
    QCOMPARE(lay(corner).size(), 1u);
    part.commands = {CShape::Line{1e-5f, 0}};
    QCOMPARE(lay(corner).size(), 1u);
    // A bend longer than several segments follows them all.
    part.commands = {CShape::Line{25.4f, 0}};
    compare(lay({{0, 0}, {10, 0}, {10, 10}, {20, 10}}), {{{0, 0}, {10, 0}, {10, 10}, {20, 10}}});
}

void SymbolsTest::offsets()
{
    const std::vector<QPointF> east = {{0, 0}, {0, 0}, {10, 0}};
    QCOMPARE(offsetLine(east, 2), QPolygonF({{0, 2}, {10, 2}}));
    QCOMPARE(offsetLine(east, -2), QPolygonF({{10, -2}, {0, -2}}));
    QVERIFY(offsetLine(east, 0).isEmpty());
    QVERIFY(offsetLine(std::vector<QPointF>(3, {5, 5}), 2).isEmpty());
    // Inside a bend the two sides meet; outside the corner is cut, but never farther away than its tip.
    const std::vector<QPointF> bend = {{0, 0}, {10, 0}, {10, 10}};
    QCOMPARE(offsetLine(bend, 2), QPolygonF({{0, 2}, {8, 2}, {8, 10}}));
    for (const double offset : {-0.3, -0.5, -0.7, -0.8, -2.0, -5.0}) {
        const QPolygonF outside = offsetLine(bend, offset);
        QCOMPARE(outside.size(), 4);
        QVERIFY(QRectF(0, offset, 10 - offset, 10 - offset)
                    .adjusted(-1e-9, -1e-9, 1e-9, 1e-9)
                    .contains(outside.boundingRect()));
    }
}

void SymbolsTest::labels()
{
    CRenderManager::GetRenderManager().InitRoot(QStringLiteral(SYMBOL_ROOT));
    CRenderManager::GetRenderManager().Load(u"every_kind"_s);
    CGeoRender render;
    QVERIFY(render.CreateRender(200, 60));
    render.UpdateLabelStyle({.LabelStyle = 5004}, {.FontName = u"Open Sans"_s});
    const QRectF box = render.GetStringRect(u"G15 G42 G60");
    QVERIFY(box.width() > 60);
    // The shape is 34 wide, its text narrowed to 30 within it.
    render.DrawString(100, 30, u"G15 G42 G60", {.align = AlignCenter});
    QVERIFY(std::abs(size(render).x() - 35) <= 1);

    // The font of the feature, and another one
    render.UpdateLabelStyle({.LabelStyle = 5009}, {.FontName = u"Open Sans"_s, .FontSize = 30});
    QVERIFY(render.GetStringRect(u"G15").height() > 28);
    QVERIFY(render.GetStringRect(u"G15", {}, 9, 400).height() < 14);
}

QTEST_GUILESS_MAIN(SymbolsTest)
#include "tst_symbols.moc"
