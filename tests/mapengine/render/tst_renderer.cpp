/*
 * Draws small shapes, pictures and texts into little renderers and checks single pixels, rows of
 * pixels or the rectangle that holds all the ink. Each test makes its own renderers, so the tests
 * do not depend on each other. Within a test the matrix, font, dash origin and render mode stay
 * set until they are changed, and so does what was drawn. That is why the cases are separated by
 * Clear(), and why the helpers that measure have to be called before the next one.
 */
#include <QPainter>
#include <QTemporaryDir>

#include "mapengine/render/image.h"
#include "mapengine/render/matrix.h"
#include "mapengine/render/render.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

// Opaque colours, which premultiplying leaves as they are, so pixels can be compared with them
// exactly.
constexpr QRgb red = 0xffff0000, blue = 0xff0000ff, white = 0xffffffff;

/// Where anything but the ground was drawn.
QRect inked(IRender& render, QRgb ground = 0)
{
    const QImage picture = render.GetImage();
    // Uniting a null rectangle with a pixel gives just that pixel. If nothing was drawn it stays
    // invalid, which text() uses for characters that no font has.
    QRect area;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixel(x, y) != ground)
                area |= QRect(x, y, 1, 1);
    return area;
}

// Adds up how strongly the pixels are covered instead of counting them, so a stroke that only
// grows darker at its edges also counts as heavier. For a picture of 200 by 200 the sum is at most
// 10.2 million, well within an int.
int alphaSum(IRender& render)
{
    const QImage picture = render.GetImage();
    int sum = 0;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            sum += qAlpha(picture.pixel(x, y));
    return sum;
}

/// One row of a picture: # drawn, . not.
QByteArray row(IRender& render, int y, int width)
{
    // A pixel counts as drawn from alpha 128 on, when about half of it is covered. The width must
    // not exceed that of the picture.
    const QImage picture = render.GetImage();
    QByteArray pattern;
    for (int x = 0; x < width; ++x)
        pattern += qAlpha(picture.pixel(x, y)) > 127 ? '#' : '.';
    return pattern;
}

// Butt caps end a dash exactly where its length ends. Other caps would lengthen each dash by the
// pen's width and fill the gaps that row() looks for. Without dashes the line is solid.
RPen flatPen(QRgb color, float width, std::vector<float> dashes = {})
{
    RPen pen(color, width);
    pen.SetLineCap(LineCap::Butt);
    pen.SetDashPattern(std::move(dashes));
    return pen;
}

} // namespace

// Qt Test runs the private slots as tests and finds them through the moc file included at the end,
// so a test has to be declared here to run at all.
class RendererTest : public Test
{
    Q_OBJECT

private slots:
    void picture();
    void matrix();
    void lines();
    void areas();
    void strangePlaces();
    void images();
    void text();
    void textDecorations();
};

void RendererTest::picture()
{
    const auto render = IRender::CreateRender(RenderMode::Map, 40, 20);
    QVERIFY(render->IsBitmapEmpty());
    // A line only 0.05 wide leaves no trace, and the picture still counts as empty.
    render->DrawLines(RPen(red, 0.05f), std::array{QPointF(0, 0), QPointF(20, 20)}, false);
    QVERIFY(render->IsBitmapEmpty());
    render->FillRect(red, {0, 0, 5, 5});
    QVERIFY(!render->IsBitmapEmpty());

    // Panning: the old picture comes back moved, and what was drawn since stays beside it.
    render->SaveBuffer();
    QVERIFY(render->IsBitmapEmpty());
    render->FillRect(blue, {0, 0, 40, 20});
    // The saved picture lands 10 further right and replaces what it covers, with its empty pixels
    // too. So blue stays up to x 9, the red square that covered 0 to 4 now covers 10 to 14, and 15
    // is empty instead of blue.
    render->RestoreBuffer(10, 0);
    QCOMPARE(render->GetImage().pixel(9, 0), blue);
    QCOMPARE(render->GetImage().pixel(10, 0), red);
    QCOMPARE(render->GetImage().pixel(15, 0), 0u);

    // Output blends by alpha and opacity.
    render->Clear();
    render->FillRect(0x80ff0000, {0, 0, 10, 20});
    QImage target(40, 20, QImage::Format_ARGB32_Premultiplied);
    target.fill(white);
    QPainter painter(&target);
    render->OutputToDC(painter, {20, 0, 40, 20}, {0, 0, 20, 20});
    QCOMPARE(target.pixel(0, 0), white);
    // White under red of alpha 128 keeps 255 - 128 = 127 of its green, give or take 1 for
    // rounding. Only the left half of the source square is red, so x 25 is tinted and x 35 stays
    // white.
    QVERIFY(std::abs(qGreen(target.pixel(25, 5)) - 127) <= 1);
    QCOMPARE(target.pixel(35, 5), white);

    // Sizes below 1 and impossible ones
    QCOMPARE(IRender::CreateRender(RenderMode::Map, 0, -5)->GetImage().size(), QSize(1, 1));
    // So many pixels cannot be allocated. The caller gets null, not a renderer without a picture.
    QVERIFY(!IRender::CreateRender(RenderMode::Map, 1 << 30, 1 << 30));
}

void RendererTest::matrix()
{
    const auto render = IRender::CreateRender(RenderMode::Map, 40, 40);
    render->PutAffine();
    render->Translation(10, 0);
    render->Rotate(90);
    // Each step acts on the result of the ones before: (1, 0) is moved to (11, 0), and the quarter
    // turn takes that to (0, 11). In the opposite order it would be (10, 1).
    QCOMPARE(render->Transform({1, 0}), QPointF(0, 11));
    render->PutAffine();
    render->Scale(2, 2);
    // Brings back the matrix of the latest PutAffine(), so the scaling is gone while the move and
    // the turn remain.
    render->PopAffine();
    QCOMPARE(render->Transform({1, 0}), QPointF(0, 11));
    QCOMPARE(render->GetRotation(), M_PI / 2);
    render->Normalize();
    render->Rotate(3, 4);
    // Given two numbers, Rotate() turns the x axis towards that point and keeps lengths: (5, 0)
    // goes to (3, 4), which is also 5 from the origin.
    QCOMPARE(render->Transform({5, 0}), QPointF(3, 4));

    RMatrix turned = rmatrix_scaling(2, 3);
    turned.rotate(0.5);
    double x = 0, y = 0;
    // The two factors are found again although the rotation has spread them over all four entries
    // of the matrix.
    turned.scaling(&x, &y);
    QCOMPARE(x, 2.0);
    QCOMPARE(y, 3.0);
}

void RendererTest::lines()
{
    const auto render = IRender::CreateRender(RenderMode::Map, 40, 20);
    const std::array line = {QPointF(0, 5), QPointF(24, 5)};
    const RPen dashed = flatPen(red, 2, {4, 2, 3}); // the last gap is as long as its dash
    render->DrawLines(dashed, line, false);
    // One period is 4 + 2 + 3 + 3 = 12 pixels, so 24 pixels show it twice. The lengths count in
    // pixels, not in widths of the pen as they do for a QPen; the pen here is 2 wide.
    QCOMPARE(row(*render, 5, 24), "####..###...####..###...");
    // The sign of the origin does not matter: either way the first 3 pixels of the pattern are
    // skipped, which leaves one pixel of the first dash. The line that DrawLine() adds at y 15
    // begins with a whole dash again.
    for (const double origin : {-3, 3}) {
        render->Clear();
        render->SetDashOrg(origin);
        render->DrawLines(dashed, line, false);
        render->DrawLine(dashed, 0, 15, 24, 15);
        QCOMPARE(row(*render, 5, 24), "#..###...####..###...###");
        QCOMPARE(row(*render, 15, 24), "####..###...####..###...");
    }

    // Patterns without length, and too many dashes, give a solid line at once.
    for (const std::vector<float>& dashes : {std::vector<float>{0, 0}, {-1, NAN}, {1e-8f, 1e-8f}}) {
        render->Clear();
        // With dashes and gaps of 1e-8 these 24 pixels would hold 1.2 billion periods, and drawing
        // them one by one would seem to hang.
        render->DrawLines(flatPen(red, 2, dashes), line, false);
        QCOMPARE(row(*render, 5, 24), QByteArray(24, '#'));
    }

    render->Clear();
    // The 8 is the distance between the two lines, so they run at 10 - 4 = 6 and 10 + 4 = 14.
    // Being 2 wide they cover rows 5, 6 and 13, 14, and row 10 between them stays empty. The ends
    // lie outside the picture and cannot disturb the rows.
    render->DrawParralLines(flatPen(red, 2), std::array{QPointF(-20, 10), QPointF(60, 10)}, 8, false);
    QCOMPARE(row(*render, 6, 3) + row(*render, 10, 3) + row(*render, 13, 3), "###...###");
}

void RendererTest::areas()
{
    const auto render = IRender::CreateRender(RenderMode::Map, 40, 40);
    // A star that crosses itself is whole on maps and hollow in overlays.
    QPolygonF star;
    // Steps of 0.8 pi are 144 degrees, so five of them go round twice and the middle is wound
    // twice. That is not zero, hence filled by the winding rule, but it is even, hence left out by
    // the even-odd rule.
    for (int i = 0; i < 5; ++i)
        star << QPointF(20 + 18 * std::sin(i * 0.8 * M_PI), 20 - 18 * std::cos(i * 0.8 * M_PI));
    render->FillPolygon(red, star);
    QCOMPARE(render->GetImage().pixel(20, 20), red);
    render->Clear();
    render->SetRenderMode(RenderMode::Overlay);
    render->FillPolygon(red, star);
    QCOMPARE(render->GetImage().pixel(20, 20), 0u);
    render->SetRenderMode(RenderMode::Map);

    const QPolygonF outer{{5, 5}, {35, 5}, {35, 35}, {5, 35}}, same{{15, 15}, {25, 15}, {25, 25}, {15, 25}},
        hole{{15, 15}, {15, 25}, {25, 25}, {25, 15}};
    // Rings in the same direction wind the middle 1 + 1 = 2 times and fill it. The hole runs the
    // other way, which gives 1 - 1 = 0 and leaves it empty.
    for (const auto& [inner, middle] : {std::pair(same, red), std::pair(hole, 0u)}) {
        render->Clear();
        render->FillPolygons(red, std::array{outer, inner});
        QCOMPARE(render->GetImage().pixel(20, 20), middle);
    }

    // The outline of each ring has all its corners.
    render->Clear();
    render->BeginPath();
    render->AddPolygonPath(outer);
    render->AddPolygonPath(hole);
    // The pen reaches 2 beyond the ring, so a mitred corner at (5, 5) covers the pixel (3, 3), and
    // the one at (15, 15) covers (13, 13). These are the corners where the rings begin and end: if
    // a ring were not closed there, its butt ends would leave just that square bare.
    RPen edged = flatPen(red, 4);
    edged.SetLineJoin(LineJoin::Miter);
    render->DrawPath(edged);
    QCOMPARE(render->GetImage().pixel(3, 3), red);
    QCOMPARE(render->GetImage().pixel(13, 13), red);

    // The rim of a radial gradient lies 4 pixels inside its end.
    render->Clear();
    render->FillCircle(0xff000000, white, {20, 20}, 16, Gradient::Radial);
    QVERIFY(qRed(render->GetImage().pixel(20, 20)) < 10);
    // The gradient ends at 16 + 4 = 20. The centre of pixel 35 is 15.5 from the middle, so it is
    // 15.5 / 20 of the way from black to white, about 198.
    QVERIFY(std::abs(qRed(render->GetImage().pixel(35, 20)) - 15.5 * 256 / 20) < 8);

    RImage pattern;
    pattern.Create(3, 2);
    pattern.SetPixel(0, 0, red);
    pattern.SetPixel(1, 1, blue);
    render->Clear();
    render->FillRect({0, 0, 40, 40}, pattern, {1, 0}); // counted from the far edge: 40 - 1 is 0 in threes
    QCOMPARE(render->GetImage().pixel(0, 0), red);
    // One pattern further in both directions, as the pattern is 3 wide and 2 high.
    QCOMPARE(render->GetImage().pixel(3, 2), red);
    QCOMPARE(render->GetImage().pixel(1, 1), blue);
    QCOMPARE(render->GetImage().pixel(2, 1), 0u);

    render->Clear();
    // The tip lies at x 2, and the negative length puts the back to its right, at x 12. With 8 to
    // either side the box is 10 by 16. The notch cuts 3 into the back, down to x 9, so x 10 is
    // bare on the middle line.
    render->DrawArrow(red, {2, 20}, -10, 8, 3);
    QCOMPARE(inked(*render), QRect(2, 12, 10, 16));
    QCOMPARE(render->GetImage().pixel(10, 20), 0u); // the notch
}

/// Coordinates far outside, and none at all, neither hang nor reach the sanitizers.
void RendererTest::strangePlaces()
{
    const auto render = IRender::CreateRender(RenderMode::Map, 40, 40);
    const double infinite = std::numeric_limits<double>::infinity();
    RImage image;
    image.Create(4, 4);
    // 1e9 still fits into an int and 1e15 does not, 1e300 becomes infinite when squared, and with
    // a NaN every comparison but "not equal" is false.
    for (const double far : {1e6, 1e9, 1e15, 1e300, infinite, std::nan("")}) {
        const QPolygonF shape{{-far, 0}, {20, -far}, {far, 20}, {20, far}};
        // The dashed pen has a period of 6, so at 1e9 a line would need well over a hundred
        // million dashes unless it is cut to the picture first. The last pen is itself as wide as
        // the distance.
        for (const RPen& pen : {RPen(red, 3), flatPen(red, 3, {4, 2}), RPen(red, float(far))}) {
            render->DrawLines(pen, shape, true);
            render->DrawCircle(pen, {far, 20}, far);
            render->DrawRect(pen, QRectF(-far, -far, 2 * far, 2 * far));
            render->DrawParralLines(pen, shape, 10, false);
        }
        render->FillPolygon(red, shape);
        render->FillCircle(red, blue, {far, far}, far, Gradient::Radial);
        render->Triangle({-far, 0}, {far, 0}, {0, far}, red, blue, white);
        render->DrawImage(image, QPointF(far, -far));
        render->DrawImage(image, QRectF(-far, -far, 2 * far, 2 * far));
        render->DrawTextW(red, far, far, u"far"_s, {});
        render->DrawTextHalo(red, -far, far, u"far"_s, 2, {.angle = 30});
    }
    render->Clear();
    // The edges are far away but the picture lies inside, so all of it has to be filled: such a
    // shape must be clipped, not dropped.
    render->FillPolygon(red, QPolygonF{{-1e9, -1e9}, {1e9, -1e9}, {1e9, 1e9}, {-1e9, 1e9}});
    QCOMPARE(inked(*render), QRect(0, 0, 40, 40));
}

void RendererTest::images()
{
    RImage image;
    image.Create(10, 4);
    image.clear(0xff);
    // The row comes first, then the column: this is the pixel at x 5, y 0.
    image.SetPixel(0, 5, qRgba(50, 100, 200, 128));
    QCOMPARE(image.GetRowPtr(0)[5], qRgba(50, 100, 200, 128));
    image.Premultiply();
    // The second call must change nothing. With alpha 128 the 50, 100 and 200 become 25, 50 and
    // 100; multiplied again they would be halved once more.
    image.Premultiply();
    QCOMPARE(image.GetRowPtr(0)[5], qRgba(25, 50, 100, 128));

    // The anchor of each alignment, as the top-left corner it gives
    const auto map = IRender::CreateRender(RenderMode::Map, 60, 60);
    const std::pair<Align_Type, QPoint> corners[] = {
        {AlignCenter, {25, 28}},   {AlignLeft, {30, 28}},       {AlignRight, {20, 28}},
        {AlignTop, {25, 30}},      {AlignBottom, {25, 26}},     {AlignTopLeft, {30, 30}},
        {AlignTopRight, {20, 30}}, {AlignBottomLeft, {30, 26}}, {AlignBottomRight, {20, 26}}};
    // The name tells which part of the picture lies on (30, 30). For AlignLeft it is the left edge
    // at half the height of 4, so the corner is (30, 28); for AlignBottomRight the whole size is
    // taken off, which gives (20, 26).
    for (const auto& [align, corner] : corners) {
        map->Clear();
        map->DrawImage(image, 30, 30, align);
        QCOMPARE(inked(*map), QRect(corner, QSize(10, 4)));
    }
    const auto overlay = IRender::CreateRender(RenderMode::Overlay, 60, 60);
    overlay->DrawImage(image, QPointF(30, 30));
    QCOMPARE(inked(*overlay), QRect(30, 30, 10, 4));

    // Without alpha a picture replaces the ground, with it the ground shines through.
    map->Clear(white);
    map->DrawImage(image, 0, 0, AlignTopLeft);
    // Replacing copies the pixel's alpha of 128 over the opaque ground. Blending, as below, adds
    // what the ground still contributes, 128 + 127, and stays opaque.
    QCOMPARE(qAlpha(map->GetImage().pixel(5, 0)), 128);
    map->Clear(white);
    image.hasAlpha = true;
    map->DrawImage(image, 0, 0, AlignTopLeft);
    QCOMPARE(qAlpha(map->GetImage().pixel(5, 0)), 255);

    // Stretched and turned
    map->Clear();
    map->DrawImage(image, QRectF(10, 10, 20, 20));
    QVERIFY(QRect(10, 10, 20, 20).adjusted(1, 1, -1, -1).contains(inked(*map).center()));
    QCOMPARE(inked(*map).size(), QSize(20, 20));
    map->Clear();
    // The turn has to come first. After it the move puts the standing picture in the middle; the
    // other way round, (30, 30) would be turned to (-30, 30), outside the picture.
    map->Rotate(90);
    map->Translation(30, 30);
    map->DrawImage(image, QPointF(0, 0));
    QCOMPARE(inked(*map).size(), QSize(4, 10));

    // Packed bitmaps are read from the bottom row on, and never past their end.
    QByteArray packed(40 + 2 * 4, '\0');
    // After a header of 40 bytes come two pixels of 4 bytes each. The header holds the width at
    // byte 4, the height at 8 and the bits per pixel at 14.
    packed[4] = 1;
    packed[8] = 2;
    packed[14] = 32;
    packed[42] = char(0xff); // red below
    packed[44] = char(0xff); // blue above
    RImage read = RImage::FromBitmap(packed);
    // The pixel stored first, at byte 40, is the bottom row, so the second one, whose blue is byte
    // 44, comes out as row 0.
    QCOMPARE(read.GetRowPtr(0)[0], 0xffu);
    QCOMPARE(read.GetRowPtr(1)[0], 0xff0000u);
    QVERIFY(RImage::FromBitmap(packed.chopped(1)).IsNull());
    // Rows are padded to 4 bytes, so the data would still be long enough for 24 bits. It is the
    // depth that is refused.
    packed[14] = 24;
    QVERIFY(RImage::FromBitmap(packed).IsNull());

    // Files; a white ground can fade away.
    QTemporaryDir folder;
    QImage sheet(2, 1, QImage::Format_RGB32);
    sheet.setPixel(0, 0, white);
    sheet.setPixel(1, 0, 0xff000000);
    for (const auto& [format, load] :
         {std::pair("png", &RImage::FromPNG), std::pair("tiff", &RImage::FromTiff)}) {
        // The file is named after its format and has no extension, so save() needs the format and
        // the loaders have no ending to go by.
        const QString path = folder.filePath(QString::fromLatin1(format));
        QVERIFY(sheet.save(path, format));
        QCOMPARE(load(path).GetRowPtr(0)[1], 0xff000000);
    }
    const RImage faded = RImage::FromBitmapFile(folder.filePath(u"png"_s), true);
    QCOMPARE(qAlpha(faded.GetRowPtr(0)[0]), 0);
    QCOMPARE(qAlpha(faded.GetRowPtr(0)[1]), 255);
    QVERIFY(RImage::FromMemoryPNG("not a picture").IsNull());
}

void RendererTest::text()
{
    const auto render = IRender::CreateRender(RenderMode::Map, 200, 200);
    render->SetFont({.faceName = u"Open Sans"_s, .height = 20});
    // Draws a text alone at (100, 100), with the font set last, and gives the rectangle of its
    // ink.
    const auto drawn = [&](QStringView text, const TextInfo_st& info) {
        render->Clear();
        render->DrawTextW(red, 100, 100, text, info);
        return inked(*render);
    };
    const QRectF box = render->CalcText(u"Hq", {});
    QCOMPARE(render->CalcText(u"", {}), QRectF(0, -1, 0, 2));

    // By its baseline, its corner and its middle
    const QRect plain = drawn(u"H", {});
    // The H stands on its baseline at y 100, so the last row with ink is 99.
    QCOMPARE(plain.bottom(), 99);
    QVERIFY(plain.left() >= 100 && plain.left() <= 103);
    QVERIFY(std::abs(drawn(u"Hq", {.align = AlignTopLeft}).top() - 101) <= 1);
    const QPointF middle = QRectF(drawn(u"Hq", {.align = AlignCenter})).center();
    QVERIFY(std::abs(middle.x() - 100) <= 2 && std::abs(middle.y() - 100) <= 1);
    QVERIFY(std::abs(drawn(u"Hq", {.align = AlignRight}).right() - 99) <= 3);

    // Turned a quarter, it runs downwards and its corner stays.
    const QRect turned = drawn(u"Hq", {.angle = 90, .align = AlignTopLeft});
    QVERIFY(std::abs(turned.height() - box.width()) <= 3 && std::abs(turned.right() - 99) <= 2);
    QVERIFY(std::abs(turned.top() - 101) <= 2);

    // Upright characters below each other, wide, spaced and leaning ones
    QCOMPARE(drawn(u"HH", {.spacing = 5, .vertical = true}).height(), plain.height() + 25);
    QCOMPARE(drawn(u"HH", {.spacing = 5}).width(), drawn(u"HH", {}).width() + 5);
    QVERIFY(std::abs(drawn(u"H", {.xscale = 2}).width() - 2 * plain.width()) <= 2);
    QVERIFY(drawn(u"H", {.slant = 20}).width() > plain.width() + 3);

    // Bold looks bold, also where the font has no bold characters; what it lacks comes from the Chinese font.
    for (const QStringView text : {u"H", u"路"}) {
        render->SetFont({.faceName = u"Open Sans"_s, .height = 20, .weight = 400});
        // Called for the picture it leaves behind. Its rectangle would hardly show a difference in
        // weight, the sum of alpha does.
        drawn(text, {});
        const int normal = alphaSum(*render);
        QVERIFY(normal > 0);
        render->SetFont({.faceName = u"Open Sans"_s, .height = 20, .weight = 700});
        drawn(text, {});
        QVERIFY(alphaSum(*render) > normal * 1.15);
    }
    QVERIFY(!drawn(u"\U00020000\U0001F69A", {}).isValid()); // no font here has these

    // Lines and wrapping
    render->SetFont({.faceName = u"Open Sans"_s, .height = 20});
    const double letter = render->CalcText(24, u"a").width();
    // A carriage return with its line feed is one break: two lines of 24 give 48.
    QCOMPARE(render->CalcText(24, u"a\r\nbb").height(), 48.0);
    render->DrawTextW(red, 0, 0, u"a", {.angle = 45}); // leaves nothing behind
    render->Clear();
    // One and a half letters of room put each letter on a line of its own, and three lines of 24
    // make 72. The height of 5 does not limit them; the last argument does, as the next call
    // shows.
    QCOMPARE(render->DrawTextW(red, {10, 10, letter * 1.5, 5}, 24, u"aaa"), QRectF(10, 10, letter, 72));
    QCOMPARE(render->DrawTextW(red, {10, 10, letter * 1.5, 5}, 24, u"aaa", 1), QRectF(10, 10, letter, 24));
    // Were the angle of 45 still in force, the ink would be wider than one letter.
    QVERIFY(inked(*render).width() <= letter);
}

/// What stands around a text goes where the text does.
void RendererTest::textDecorations()
{
    const auto render = IRender::CreateRender(RenderMode::Map, 200, 200);
    render->SetFont({.faceName = u"Open Sans"_s, .height = 20});
    for (const TextInfo_st& info :
         {TextInfo_st(), {.align = AlignCenter}, {.angle = 60, .align = AlignCenter}}) {
        render->Clear();
        render->DrawTextW(red, 100, 100, u"Halo", info);
        const QRect text = inked(*render);
        // Measures the decoration alone and wipes it for the next one. Its ink must reach at least
        // the first distance beyond the text's on each side, and at most the second.
        const auto surrounds = [&](int least, int most) {
            const QRect around = inked(*render);
            render->Clear();
            return around.contains(text.adjusted(-least, -least, least, least)) &&
                   text.adjusted(-most, -most, most, most).contains(around);
        };
        // The text itself has to go, or its own ink would be measured with the decoration.
        render->Clear();
        render->DrawTextFrame(blue, 100, 100, u"Halo", info);
        QVERIFY(surrounds(1, 1));
        render->DrawTextHalo(blue, 100, 100, u"Halo", 1, info);
        QVERIFY(surrounds(1, 4));
        render->FillTextBkg(blue, 100, 100, u"Halo", 2, info, 3);
        QVERIFY(surrounds(0, 12));
        render->DrawTextBkg(RPen(blue, 1), 100, 100, u"Halo", 2, info, 3);
        QVERIFY(surrounds(0, 12));
    }
}

QTEST_GUILESS_MAIN(RendererTest)
#include "tst_renderer.moc"
