// Every symbol of the test library, and a small street map drawn with them, compared with the pictures kept
// here. A picture that has changed is saved in the folder of the test program; look at it, and keep it if it
// is right.

#include <QDir>
#include <QPainter>

#include "platform/render/geo_render.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QSize cell(150, 64); ///< pixels at 96 DPI
constexpr int columns = 6;

void loadSymbols(int dpi)
{
    CRenderManager::DeleteObject();
    CRenderManager::SetDpi(dpi, dpi);
    CRenderManager::GetRenderManager().InitRoot(QStringLiteral(SYMBOL_ROOT));
    QVERIFY(CRenderManager::GetRenderManager().Load(u"every_kind"_s));
}

/// Draws samples side by side, each with its name below.
class Sheet
{
public:
    Sheet(int samples, double zoom) : zoom(zoom)
    {
        const int rows = (samples + columns - 1) / columns;
        if (!render.CreateRender(int(columns * cell.width() * zoom), int(rows * cell.height() * zoom)))
            qFatal("no memory");
        render.ClearRender(0xfffafafa);
    }

    /// The middle of the next sample.
    QPointF next(const QString& name)
    {
        const QPointF corner(count % columns * cell.width(), count / columns * cell.height());
        ++count;
        render.SetLabelStyle(1, 0);
        render.SetLogFont({.faceName = u"Open Sans"_s, .height = int(10 * zoom)});
        render.SetLabelFrontColor(0xff707070);
        const QPointF below = zoom * (corner + QPointF(cell.width() / 2.0, cell.height() - 4));
        render.DrawString(below.x(), below.y(), name, {.align = AlignBottom});
        return zoom * (corner + QPointF(cell.width() / 2.0, cell.height() / 2.0 - 6));
    }

    CGeoRender render;
    const double zoom;

private:
    int count = 0;
};

bool differ(QRgb a, QRgb b)
{
    const auto far = [](int x, int y) { return std::abs(x - y) > 24; };
    return far(qRed(a), qRed(b)) || far(qGreen(a), qGreen(b)) || far(qBlue(a), qBlue(b));
}

void comparePicture(const QImage& picture, const QString& name)
{
    const QImage kept = QImage(name).convertToFormat(picture.format());
    int differing = 0;
    for (int y = 0; kept.size() == picture.size() && y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            differing += differ(picture.pixel(x, y), kept.pixel(x, y));
    if (kept.size() == picture.size() && differing <= picture.width() * picture.height() / 1000)
        return;
    const QString changed = QDir::temp().filePath(name);
    picture.save(changed);
    QFAIL(qPrintable(u"%1 pixels differ from %2; the new picture is %3"_s.arg(differing).arg(name, changed)));
}

} // namespace

class SheetsTest : public Test
{
    Q_OBJECT

private slots:
    void symbols_data();
    void symbols();
    void streetMap_data() { symbols_data(); }
    void streetMap();
};

void SheetsTest::symbols_data()
{
    QTest::addColumn<int>("dpi");
    QTest::newRow("96") << 96;
    QTest::newRow("192") << 192;
}

void SheetsTest::symbols()
{
    QFETCH(const int, dpi);
    loadSymbols(dpi);
    const CSymbolLib& system = CRenderManager::GetRenderManager().GetSystemLib();
    const CSymbolLib& loaded = CRenderManager::GetRenderManager().GetSymbolLib();
    const auto count = [](const CSymbolLib& library) {
        return library.lineTypes.size() + library.fillTypes.size() + library.pointTypes.size() +
               library.labelStyles.size();
    };
    Sheet sheet(int(count(system) + count(loaded)), dpi / 96.0);
    CGeoRender& render = sheet.render;
    const auto at = [&](const QPointF& middle, double x, double y) {
        return middle + sheet.zoom * QPointF(x, y);
    };

    for (const CSymbolLib* library : {&system, &loaded}) {
        for (const auto& [key, type] : library->lineTypes) {
            const QPointF middle = sheet.next(type->name);
            render.UpdateLineStyle({.LineStyle = int(key.id),
                                    .LineWidth = float(2 * sheet.zoom),
                                    .FrontColor = 0xff2d3e50,
                                    .BoundColor = 0xffffb300,
                                    .BoundWidth = float(6 * sheet.zoom)},
                                   key.scale);
            const std::array line = {at(middle, -62, 12), at(middle, -25, -14), at(middle, 10, 12),
                                     at(middle, 62, 6)};
            render.DrawLines(line);
        }
    }
    for (const CSymbolLib* library : {&system, &loaded}) {
        for (const auto& [key, type] : library->fillTypes) {
            const QPointF middle = sheet.next(type->name);
            render.UpdateFillStyle(
                {.FillStyle = int(key.id), .FrontColor = 0xff2d3e50, .BackColor = 0xffdcdbd7}, key.scale);
            const std::array ring = {at(middle, -50, -15), at(middle, 45, -20), at(middle, 55, 18),
                                     at(middle, -40, 14)};
            const std::array hole = {at(middle, -10, -8), at(middle, -10, 8), at(middle, 15, 8),
                                     at(middle, 15, -8)};
            render.BeginPath();
            render.AddPolygonPath(ring);
            render.AddPolygonPath(hole);
            render.FillPath(QPolygonF(ring.begin(), ring.end()).boundingRect());
        }
    }
    for (const CSymbolLib* library : {&system, &loaded}) {
        for (const auto& [key, type] : library->pointTypes) {
            const QPointF middle = sheet.next(type->name);
            const int size = int(16 * sheet.zoom);
            render.UpdatePointStyle({.PointStyle = int(key.id),
                                     .PointWidth = size,
                                     .PointHeight = size,
                                     .LineWidth = float(sheet.zoom),
                                     .FrontColor = 0xff2d3e50,
                                     .BackColor = 0xffffb300},
                                    key.scale);
            render.DrawPoint(at(middle, -30, 0), 0, AlignCenter);
            render.DrawPoint(at(middle, 30, 0), 30, AlignCenter);
        }
    }
    for (const CSymbolLib* library : {&system, &loaded}) {
        for (const auto& [key, style] : library->labelStyles) {
            const QPointF middle = sheet.next(style->name);
            render.UpdateLabelStyle({.LabelStyle = int(key.id)}, {.FontName = u"Open Sans"_s}, key.scale);
            render.DrawString(middle.x() - 62 * sheet.zoom, middle.y() + 4 * sheet.zoom, u"G15 高速"_s);
            render.DrawString(middle.x() + 40 * sheet.zoom, middle.y(), u"Main"_s,
                              {.angle = -30, .align = AlignCenter});
        }
    }
    comparePicture(render.GetRender()->GetImage(), u"symbols_%1.png"_s.arg(dpi));
}

void SheetsTest::streetMap()
{
    QFETCH(const int, dpi);
    loadSymbols(dpi);
    const double zoom = dpi / 96.0;
    CGeoRender render;
    QVERIFY(render.CreateRender(int(560 * zoom), int(360 * zoom)));
    render.ClearRender(0xffdcdbd7);
    const auto places = [zoom](std::initializer_list<QPointF> points) {
        QPolygonF scaled;
        for (const QPointF& point : points)
            scaled << point * zoom;
        return scaled;
    };

    // Areas
    const auto fill = [&](int type, const QPolygonF& ring) {
        render.UpdateFillStyle({.FillStyle = type});
        render.BeginPath();
        render.AddPolygonPath(ring);
        render.FillPath(ring.boundingRect());
    };
    fill(4001, places({{0, 0}, {190, 0}, {170, 110}, {90, 130}, {0, 100}}));
    fill(4005, places({{20, 15}, {80, 15}, {80, 70}, {20, 70}}));
    fill(4004, places({{0, 250}, {90, 262}, {190, 300}, {230, 360}, {0, 360}}));
    for (int i = 0; i < 5; ++i) {
        const double left = 330 + 42 * i, bottom = i % 2 ? 164 : 172;
        fill(4007, places({{left, 150}, {left + 30, 150}, {left + 30, bottom}, {left, bottom}}));
    }

    // All casings come before all bodies, so that streets join.
    const std::vector<std::pair<int, QPolygonF>> lines = {
        {3002, places({{300, 0}, {300, 360}})},
        {3002, places({{300, 200}, {560, 190}})},
        {3002, places({{410, 0}, {410, 195}, {470, 360}})},
        {3002, places({{110, 360}, {140, 220}, {300, 200}})},
        {3001, places({{0, 190}, {140, 150}, {300, 100}, {420, 90}, {560, 40}})},
        {3003, places({{0, 235}, {150, 250}, {320, 330}, {560, 340}})},
    };
    for (const outerline_e shown : {OutlineCasing, OutlineBody}) {
        render.SetOutlineMode(shown);
        for (const auto& [type, line] : lines) {
            render.UpdateLineStyle({.LineStyle = type}, 25000);
            render.DrawLines(line);
        }
    }
    render.SetOutlineMode(OutlineBoth);
    for (const auto& [type, line] : {std::pair(3009, places({{300, 20}, {300, 90}})),
                                     std::pair(3007, places({{20, 75}, {85, 75}, {85, 10}}))}) {
        render.UpdateLineStyle({.LineStyle = type});
        render.DrawLines(line);
    }

    // Points
    for (const auto& [type, at] : {std::pair(2034, QPointF(510, 220)), std::pair(2033, QPointF(130, 40)),
                                   std::pair(2004, QPointF(370, 250)), std::pair(2003, QPointF(230, 60))}) {
        render.UpdatePointStyle({.PointStyle = type, .LineWidth = float(zoom)});
        render.DrawPoint(at * zoom, 0, AlignCenter);
    }

    // Names
    const auto name = [&](int style, double x, double y, const QString& text, float angle = 0,
                          bool vertical = false) {
        render.UpdateLabelStyle({.LabelStyle = style}, {.FontName = u"Open Sans"_s});
        render.DrawString(x * zoom, y * zoom, text,
                          {.angle = angle, .vertical = vertical, .align = AlignCenter});
    };
    name(5004, 220, 125, u"G15"_s);
    name(5005, 85, 320, u"东湖 East Lake"_s);
    name(5008, 100, 100, u"People's Park"_s);
    name(5001, 430, 194, u"Station Road"_s, -2);
    name(5005, 445, 285, u"解放路 Liberation St"_s, 70);
    name(5001, 300, 240, u"中山路"_s, 0, true);
    name(5006, 370, 275, u"Depot 3"_s);
    comparePicture(render.GetRender()->GetImage(), u"street_%1.png"_s.arg(dpi));
}

QTEST_GUILESS_MAIN(SheetsTest)
#include "tst_sheets.moc"
