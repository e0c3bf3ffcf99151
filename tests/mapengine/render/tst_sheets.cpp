// Every symbol of the test library and of the map's own, and a small street map drawn with the latter,
// compared with the pictures kept here. A picture that has changed is saved in the temporary folder; look at
// it, and keep it if it is right.

#include <QFileInfo>
#include <QPainter>

#include "mapengine/render/geo_render.h"
#include "mapengine/render/point_picture.h"
#include "support/base/files.h"
#include "tests/testing/kept_picture.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

constexpr QSize cell(150, 64); ///< pixels at 96 DPI
// Six cells of 150 make a sheet 900 pixels wide at 96 DPI.
constexpr int columns = 6;

// The last part of the path is the name of the library and the rest the folder it lies in;
// loadSymbols() takes them apart.
const QString testLibrary = QStringLiteral(SYMBOL_ROOT "/every_kind");
const QString mapLibrary = Folders::data() + "/sysdata/symbol/google"_L1;

void loadSymbols(const QString& library, int dpi)
{
    const QFileInfo folder(library);
    // The order matters: the old manager goes, then the resolution is set, and only then is a
    // manager fetched and filled. This way no symbols stay from the library or the resolution of
    // the test before.
    CRenderManager::DeleteObject();
    CRenderManager::SetDpi(dpi, dpi);
    CRenderManager::GetRenderManager().InitRoot(folder.path());
    QVERIFY(CRenderManager::GetRenderManager().Load(folder.fileName()));
}

/// Draws samples side by side, each with its name below.
class Sheet
{
public:
    Sheet(int samples, double zoom) : zoom(zoom)
    {
        // Rounded up, so that a last row that is not full gets its place too: 13 samples need (13
        // + 5) / 6 = 3 rows.
        const int rows = (samples + columns - 1) / columns;
        if (!render.CreateRender(int(columns * cell.width() * zoom), int(rows * cell.height() * zoom)))
            qFatal("no memory");
        render.ClearRender(0xfffafafa);
    }

    /// The middle of the next sample.
    QPointF next(const QString& name)
    {
        // Looks at the previous sample, which the caller has drawn by now, before place, before
        // and last are overwritten.
        finish();
        // Sample 7, counted from 0, goes to column 1 and row 1, so its corner is at (150, 64).
        const QPointF corner(count % columns * cell.width(), count / columns * cell.height());
        ++count;
        // Set anew for each name, because the samples of label styles change the style, font and
        // colour in the same renderer.
        render.SetLabelStyle(1, 0);
        render.SetLogFont({.faceName = u"Open Sans"_s, .height = int(10 * zoom)});
        render.SetLabelFrontColor(0xff707070);
        const QPointF below = zoom * (corner + QPointF(cell.width() / 2.0, cell.height() - 4));
        render.DrawString(below.x(), below.y(), name, {.align = AlignBottom});
        place = QRectF(zoom * corner, zoom * QSizeF(cell)).toRect();
        // Taken after the name is written, so that only the sample itself counts as a difference.
        before = render.GetRender()->GetImage().copy(place);
        last = name;
        // Lies 6 above the middle of the cell, at y 26 of 64, which leaves room for the name at
        // the bottom.
        return zoom * (corner + QPointF(cell.width() / 2.0, cell.height() / 2.0 - 6));
    }
    void finish()
    {
        // Compares just the cell, so what a sample draws beyond it does not count as seen. The
        // first call has no sample before it yet.
        if (count > 0 && differingSquare(render.GetRender()->GetImage().copy(place), before).isEmpty())
            unseen << last;
    }

    CGeoRender render;
    // Sizes are written as pixels at 96 DPI and multiplied by this: 1 for 96 DPI, 2 for 192.
    const double zoom;
    QStringList unseen; ///< samples without which the sheet would pass as the same

private:
    int count = 0;
    QString last;
    QRect place;
    // The cell with its name but without the sample.
    QImage before;
};

} // namespace

class SheetsTest : public Test
{
    Q_OBJECT

private slots:
    // Qt Test calls a slot ending in _data first and then runs the test of that name once for each
    // row it added.
    void symbols_data();
    void symbols();
    void streetMap_data() { resolutions(); }
    void streetMap();
    void pins_data() { resolutions(); }
    void pins();

private:
    static void resolutions();
};

void SheetsTest::symbols_data()
{
    QTest::addColumn<QString>("library");
    QTest::addColumn<int>("dpi");
    QTest::newRow("test 96") << testLibrary << 96;
    QTest::newRow("test 192") << testLibrary << 192;
    QTest::newRow("map 96") << mapLibrary << 96;
    QTest::newRow("map 192") << mapLibrary << 192;
}

void SheetsTest::symbols()
{
    QFETCH(const QString, library);
    QFETCH(const int, dpi);
    loadSymbols(library, dpi);
    const CRenderManager& manager = CRenderManager::GetRenderManager();
    // A copy, so that entries can be taken out below without changing the library the renderer
    // draws with.
    std::vector<CSymbolLib> libraries{manager.GetSymbolLib()};
    if (library == testLibrary) {
        // The built-in symbols come first on the sheet of the test library. The sheet of the map's
        // library leaves them out.
        libraries.insert(libraries.begin(), manager.GetSystemLib());
    } else {
        // Line types without parts have nothing to draw and would only end up among the unseen.
        std::erase_if(libraries[0].lineTypes, [](const auto& entry) { return entry.second->parts.empty(); });
        libraries[0].pointTypes.clear(); // they have a sheet of their own
    }
    // Counted after the removals and before the sheet is made, because the sheet gets its size
    // from this number and does not grow. The four loops below have to go through the same
    // entries.
    size_t count = 0;
    for (const CSymbolLib& shown : libraries)
        count += shown.lineTypes.size() + shown.fillTypes.size() + shown.pointTypes.size() +
                 shown.labelStyles.size();
    Sheet sheet(int(count), dpi / 96.0);
    CGeoRender& render = sheet.render;
    // Turns a distance from the middle, in pixels at 96 DPI, into a place on the sheet.
    const auto at = [&](const QPointF& middle, double x, double y) {
        return middle + sheet.zoom * QPointF(x, y);
    };

    for (const CSymbolLib& shown : libraries) {
        // The same id can occur for several scales. The scale is then written next to the first
        // word of the name, which keeps the text short enough for the cell and the samples apart.
        for (const auto& [key, type] : shown.lineTypes) {
            const QPointF middle = sheet.next(
                key.scale ? u"%1 1:%2"_s.arg(type->name.section(u' ', 0, 0)).arg(key.scale) : type->name);
            render.SetLineType(key.id, key.scale);
            render.UpdateLineStyle({.LineStyle = int(key.id),
                                    .LineWidth = float(2 * sheet.zoom),
                                    .FrontColor = 0xff2d3e50,
                                    .BoundColor = 0xffffb300,
                                    .BoundWidth = float(6 * sheet.zoom)},
                                   key.scale);
            // The corners show how a line joins, upwards and downwards. From -62 to 62 it stays
            // within a cell, whose half is 75 wide; finish() would not see what lies outside.
            const std::array line = {at(middle, -62, 12), at(middle, -25, -14), at(middle, 10, 12),
                                     at(middle, 62, 6)};
            render.DrawLines(line);
        }
    }
    for (const CSymbolLib& shown : libraries) {
        for (const auto& [key, type] : shown.fillTypes) {
            const QPointF middle = sheet.next(type->name);
            render.UpdateFillStyle(
                {.FillStyle = int(key.id), .FrontColor = 0xff2d3e50, .BackColor = 0xffdcdbd7}, key.scale);
            // None of the sides is level or upright, so patterns and edges also show on slanting
            // borders.
            const std::array ring = {at(middle, -50, -15), at(middle, 45, -20), at(middle, 55, 18),
                                     at(middle, -40, 14)};
            // Runs against the direction of the ring, so the windings cancel out and the middle
            // stays open.
            const std::array hole = {at(middle, -10, -8), at(middle, -10, 8), at(middle, 15, 8),
                                     at(middle, 15, -8)};
            render.BeginPath();
            render.AddPolygonPath(ring);
            render.AddPolygonPath(hole);
            // The hole lies inside the ring, so the rectangle of the ring covers the whole path.
            render.FillPath(QPolygonF(ring.begin(), ring.end()).boundingRect());
        }
    }
    for (const CSymbolLib& shown : libraries) {
        for (const auto& [key, type] : shown.pointTypes) {
            const QPointF middle = sheet.next(type->name);
            // Width and height are whole numbers: 16 at 96 DPI and 32 at 192.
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
    for (const CSymbolLib& shown : libraries) {
        for (const auto& [key, style] : shown.labelStyles) {
            const QPointF middle = sheet.next(style->name);
            render.UpdateLabelStyle({.LabelStyle = int(key.id)}, {.FontName = u"Open Sans"_s}, key.scale);
            // Latin letters, digits and Chinese characters in one text, followed by a turned one
            // that is placed by its centre.
            render.DrawString(middle.x() - 62 * sheet.zoom, middle.y() + 4 * sheet.zoom, u"G15 高速"_s);
            render.DrawString(middle.x() + 40 * sheet.zoom, middle.y(), u"Main"_s,
                              {.angle = -30, .align = AlignCenter});
        }
    }
    // No next() follows the last sample, so it is checked here. The list then has to hold exactly
    // one name: one missing sample more, or the expected one suddenly visible, fails the test.
    sheet.finish();
    // Fences are white: they can be seen on the street map.
    QCOMPARE(sheet.unseen, QStringList{library == testLibrary ? u"nothing"_s : u"围栏 Fence"_s});
    // Each library and resolution has a picture of its own, such as symbols_96.png and
    // map_symbols_192.png.
    comparePicture(render.GetRender()->GetImage(),
                   u"%1symbols_%2.png"_s.arg(library == testLibrary ? u""_s : u"map_"_s).arg(dpi));
}

void SheetsTest::resolutions()
{
    QTest::addColumn<int>("dpi");
    QTest::newRow("96") << 96;
    QTest::newRow("192") << 192;
}

void SheetsTest::streetMap()
{
    QFETCH(const int, dpi);
    loadSymbols(mapLibrary, dpi);
    const double zoom = dpi / 96.0;
    // Lines and labels are asked for at this scale, as symbols are kept by id and scale.
    constexpr int scale = 20000;
    CGeoRender render;
    QVERIFY(render.CreateRender(int(720 * zoom), int(460 * zoom)));
    // All coordinates below are meant for a picture of 720 by 460 at 96 DPI and are enlarged here.
    const auto places = [zoom](const QPolygonF& points) {
        return QTransform::fromScale(zoom, zoom).map(points);
    };

    const auto fill = [&](int type, const QPolygonF& corners) {
        const QPolygonF ring = places(corners);
        render.UpdateFillStyle({.FillStyle = type});
        render.BeginPath();
        render.AddPolygonPath(ring);
        render.FillPath(ring.boundingRect());
    };
    // Later areas cover earlier ones, so the order counts: the first fills the whole picture, 2007
    // lies on 2006, and 2005 lies inside 2007. Drawn before 2007, it would vanish beneath it.
    fill(2001, {{0, 0}, {720, 0}, {720, 460}, {0, 460}});
    fill(2002, {{0, 0}, {110, 0}, {90, 120}, {0, 140}});
    fill(2003, {{560, 330}, {720, 310}, {720, 460}, {590, 460}});
    fill(2004, {{600, 20}, {690, 10}, {720, 60}, {660, 100}, {610, 70}});
    fill(2006, {{130, 60}, {540, 50}, {580, 200}, {560, 320}, {150, 330}});
    fill(2007, {{150, 75}, {250, 72}, {250, 150}, {150, 153}});
    fill(2005, {{175, 95}, {215, 88}, {232, 110}, {200, 130}, {172, 118}});
    fill(2008, {{440, 210}, {555, 205}, {550, 310}, {440, 315}});
    fill(2009, {{285, 75}, {340, 73}, {341, 115}, {286, 117}});

    // All casings come before all bodies, so that streets join.
    const auto draw = [&](const std::vector<std::pair<int, QPolygonF>>& lines) {
        for (const outerline_e shown : {OutlineCasing, OutlineBody}) {
            render.SetOutlineMode(shown);
            for (const auto& [type, line] : lines) {
                render.UpdateLineStyle({.LineStyle = type, .BoundWidth = float(13.8 * zoom)}, scale);
                render.DrawLines(places(line));
            }
        }
        // The mode stays set in the renderer, and the lines drawn further down without this helper
        // need casing and body.
        render.SetOutlineMode(OutlineBoth);
    };
    // Lines in separate calls do not join. Each call puts its casings over the bodies of the calls
    // before, so this line lies beneath all others that cross it.
    draw({{1008, {{0, 300}, {120, 350}, {260, 372}, {400, 350}, {520, 380}, {720, 440}}}});
    draw({{1007, {{0, 20}, {130, 45}, {420, 30}, {720, 150}}}});
    // Within one call the bodies are painted in the order of the list. 1001 comes last and so runs
    // on top where it meets the others.
    draw({{1009, {{397.3, 330}, {400, 350}, {401.8, 368}}},
          {1006, {{590, 60}, {560, 120}, {575, 200}}},
          {1006, {{0, 210}, {60, 190}, {150, 200}}},
          {1005, {{200, 160}, {205, 240}}},
          {1005, {{300, 160}, {303, 240}}},
          {1005, {{150, 200}, {380, 195}}},
          {1005, {{265, 75}, {268, 160}}},
          {1005, {{440, 260}, {550, 256}}},
          {1005, {{495, 165}, {497, 310}}},
          {1004, {{150, 160}, {385, 155}, {570, 150}}},
          {1004, {{265, 160}, {272, 320}}},
          {1003, {{380, 50}, {385, 240}, {400, 350}, {410, 460}}},
          {1003, {{150, 320}, {395, 315}, {560, 310}}},
          {1002, {{0, 260}, {150, 245}, {385, 240}, {570, 230}, {720, 240}}},
          {1001, {{600, 0}, {640, 130}, {650, 300}, {620, 460}}}});
    // A call of its own after the streets, so it crosses above 1003 and 1001, casing included.
    draw({{1010, {{0, 400}, {180, 430}, {420, 440}, {560, 455}}}});

    const auto name = [&](int style, double x, double y, const QString& text, float angle = 0,
                          bool vertical = false) {
        render.UpdateLabelStyle({.LabelStyle = style}, {.FontFrontColor = 0xff2d3e50}, scale);
        render.DrawString(x * zoom, y * zoom, text,
                          {.angle = angle, .vertical = vertical, .align = AlignCenter});
    };
    name(3001, 330, 285, u"临溪县"_s);
    // Angles grow clockwise and the names follow their lines. This one belongs to 1002, which
    // rises by 5 over 235 from (150, 245) to (385, 240), about 1 degree. The 9 of 3005 comes from
    // 1008, which falls by 22 over 140 there.
    name(3002, 300, 243, u"人民路 Renmin Road"_s, -1);
    name(3003, 383, 110, u"中心大道"_s, 0, true);
    name(3004, 235, 198, u"书院巷"_s, -1);
    name(3005, 190, 364, u"清溪河"_s, 9);
    name(3006, 200, 144, u"东湖公园"_s);
    name(3007, 313, 95, u"第一中学"_s);
    name(3008, 648, 200, u"G91"_s);
    name(3008, 404, 410, u"S108"_s);

    // What operators and vehicles draw
    const QPolygonF fence{{445, 215}, {548, 211}, {544, 304}, {445, 308}};
    fill(2101, fence);
    render.UpdateLineStyle({.LineStyle = 1103});
    // The corners do not repeat the first one, so the line has to be closed by the argument.
    render.DrawLines(places(fence), true);
    // 1100 and 1101 follow the same places along the street 1002, so the second lies over the
    // first. All three colours have alpha 0xb4, 180 of 255, and what is beneath shines through.
    for (const auto& [type, width, colour, line] :
         {std::tuple(1100, 6, 0xb40ea078, QPolygonF{{20, 258}, {150, 245}, {200, 243.5}}),
          std::tuple(1101, 6, 0xb40ea078, QPolygonF{{20, 258}, {150, 245}, {200, 243.5}}),
          std::tuple(1102, 4, 0xb4ff6803, QPolygonF{{388, 240}, {385, 155}, {500, 152}})}) {
        render.UpdateLineStyle(
            {.LineStyle = type, .LineWidth = float(width * zoom), .FrontColor = uint32_t(colour)});
        render.DrawLines(places(line));
    }
    // The + 6 moves a picture to the right of its place on the street, by the same distance as
    // pins() shifts the vehicles. (200, 243) is where the line drawn above ends.
    for (const auto& [type, x, y] :
         {std::tuple(9910001, 430, 175), std::tuple(9910003, 520, 285), std::tuple(9910005, 330, 215),
          std::tuple(9910038, 20, 258), std::tuple(9910064, 640, 95), std::tuple(9901703, 200 + 6, 243),
          std::tuple(9900812, 385 + 6, 205), std::tuple(9903309, 560 + 6, 150),
          std::tuple(9902006, 648 + 6, 300)}) {
        render.UpdatePointStyle({.PointStyle = type});
        render.DrawPoint(QPointF(x, y) * zoom, 0, AlignCenter);
    }
    // Stands beside the point 9910001, 44 to its right and almost level with it.
    name(9100019, 474, 176, u"建设加油站"_s);
    comparePicture(render.GetRender()->GetImage(), u"street_%1.png"_s.arg(dpi));
}

/// Every pin, its twelve headings on light, dark and satellite maps; then the markers, all on each of them.
void SheetsTest::pins()
{
    QFETCH(const int, dpi);
    loadSymbols(mapLibrary, dpi);
    // Each number is the first of twelve that follow each other, one for each heading: 9901101
    // stands for 9901101 to 9901112.
    constexpr int vehicles[] = {9901101, 9901501, 9901601, 9901701, 9901801, 9901201, 9901301,
                                9901401, 9900001, 9900101, 9900501, 9900601, 9900701, 9900812,
                                9900201, 9900301, 9900401, 9903001, 9903101, 9903501, 9903601,
                                9903701, 9403812, 9903201, 9903301, 9903401, 9902001, 9901001};
    constexpr int markers[][4] = {{9910001, 9910003, 9910005, 9910117},
                                  {9910118, 9920001, 9920002, 9920012},
                                  {9910038, 9910063, 9910068, 9910090}, // these stand on the position
                                  {9910064, 9910073, 9910080, 9910089}};
    // A row for each vehicle and each group of markers. With 28 and 4 of them the sheet is 480 by
    // 1280 pixels at 96 DPI.
    constexpr int side = 40, rows = int(std::size(vehicles) + std::size(markers));
    // A whole number, as the sheet is laid out in whole pixels.
    const int zoom = dpi / 96;
    QImage sheet(12 * side * zoom, rows * side * zoom, QImage::Format_RGB32);
    QPainter painter(&sheet);
    constexpr QRgb fields[] = {0xff57663f, 0xff6b7350, 0xff8a8468, 0xff4c5a45, 0xff9a9684};
    // The fields are half a cell wide, so 8 of them are 4 columns: light ground lies under columns
    // 0 to 3, dark under 4 to 7 and the mixed colours under 8 to 11. The mixture is computed from
    // x and y instead of drawn by lot, so that it is the same in each run.
    for (int x = 0; x < 24; ++x) {
        for (int y = 0; y < 2 * rows; ++y) {
            const QRgb colour = x < 8    ? 0xffe3e5e1
                                : x < 16 ? 0xff2e3338
                                         : fields[(x * x + 7 * y + x * y) % 5];
            const int part = side / 2 * zoom;
            painter.fillRect(x * part, y * part, part, part, QColor(colour));
        }
    }
    const auto draw = [&](int type, int column, int row, QPoint shift) {
        const PointPicture picture(type);
        QVERIFY(!picture.image.isNull());
        // The middle of the cell plus the shift, in pixels at 96 DPI. The corner is added after
        // the enlargement, because the picture was already made for the resolution in use.
        const QPoint position = QPoint(column, row) * side + QPoint(side, side) / 2 + shift;
        painter.drawImage(position * zoom + picture.corner, picture.image);
    };
    int row = 0;
    for (const int pin : vehicles) {
        for (int i = 0; i < 12; ++i)
            draw(pin + i, i, row, {6, 0});
        ++row;
    }
    for (const auto& four : markers) {
        // Four markers repeat three times over twelve columns, so each appears once on every
        // ground. The last two groups are moved down by 17, to 37 of the 40 pixels of a cell,
        // which leaves them the room above their position.
        for (int i = 0; i < 12; ++i)
            draw(four[i % 4], i, row, {0, row < rows - 2 ? 0 : 17});
        ++row;
    }
    // The painter has to be done with the sheet before it is compared.
    painter.end();
    comparePicture(sheet, u"pins_%1.png"_s.arg(dpi));
}

QTEST_GUILESS_MAIN(SheetsTest)
#include "tst_sheets.moc"
