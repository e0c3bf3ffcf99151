/*
 * Checks that a renderer which lets shapes wait in a queue gives the same picture as one that
 * draws each of them at once. RandomDrawing turns a seed into a series of calls, and draw() runs
 * that series in either way, fetching the picture after each shape to force it out. All chance
 * comes from one generator per RandomDrawing, so the same seed leads to the same calls. A change
 * in how often it is asked alters all later shapes, but alike in both ways.
 */
#include <random>
#include <thread>

#include "mapengine/render/image.h"
#include "mapengine/render/render.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int width = 700, height = 500;

/// Draws the same shapes in the same order for the same seed. Most colours are translucent, so that the order
/// shows. With a higher seed there are fewer that cannot wait: then the queue fills up.
class RandomDrawing
{
public:
    // For seed 0 this is 5, for seed 2 it is 1005. Since drawNext() picks that kind of shape once
    // in 12, one call in 60 cannot wait with seed 0, but only one in 12060 with seed 2, more than
    // the 5000 shapes of a picture.
    explicit RandomDrawing(unsigned seed) : random(seed), each(5 * (1 + int(seed) * 100))
    {
        pattern.Create(5, 3, true);
        // Row i / 5 goes from 0 to 2 and column i % 5 from 0 to 4, so the 15 values fill the 5 by
        // 3 pixels.
        for (int i = 0; i < 15; ++i)
            pattern.SetPixel(i / 5, i % 5, QRgb(random()));
    }

    void drawNext(IRender& render)
    {
        if (number(50) == 0)
            changeMatrix(render);
        // One colour in three is made opaque, the others keep a random alpha.
        const QRgb color = QRgb(random()) | (number(3) ? 0 : 0xff000000);
        switch (number(12)) {
        case 0:
            return render.FillPolygon(color, corners());
        case 1:
            return render.FillPolygons(color, std::array{corners(), corners()});
        case 2:
            // The mode stays for the shapes after this one, so the fill rule changes while others
            // may still wait.
            render.SetRenderMode(number(2) ? RenderMode::Map : RenderMode::Overlay);
            return render.FillCircle(color, place(), number(40));
        case 3:
            render.BeginPath();
            render.AddPolygonPath(corners());
            render.AddPolygonPath(corners());
            render.FillPath(color);
            return render.DrawPath(pen(color));
        case 4:
            return render.DrawParralLines(pen(color), corners(), 1 + number(9), number(2));
        case 5:
            return number(each) ? render.DrawCircle(pen(color), place(), number(60))
                                : drawAtOnce(render, color);
        // The numbers 6 to 11 come here, so half of all shapes are lines.
        default:
            return render.DrawLines(pen(color), corners(), number(4) == 0);
        }
    }

private:
    // Gives 0 to below - 1. The argument must be above 0, as a remainder by 0 is undefined.
    int number(int below) { return int(random() % unsigned(below)); }

    /// Some lie outside the picture, or nowhere.
    QPointF place()
    {
        constexpr double strange[] = {-1e4, 1e6, 1e13, std::numeric_limits<double>::quiet_NaN()};
        if (number(500) == 0)
            return {strange[number(4)], strange[number(4)]};
        // Sevenths of a pixel, so that edges seldom fall on whole ones. For x they run from -40 to
        // just under 760, past both sides of the 700.
        return {number(8 * width) / 7.0 - 40, number(8 * height) / 7.0 - 40};
    }

    /// Mostly close together, but some go all over the picture.
    QPolygonF corners()
    {
        QPolygonF points{place()};
        // Usually 2 to 15 corners, but once in 200 times up to 3001.
        const int count = 2 + number(number(200) ? 14 : 3000), reach = number(40) ? 20 : 2000;
        while (points.size() < count)
            points << points.last() + QPointF(number(reach) - reach / 2, number(reach) - reach / 2) / 1.7;
        if (number(30) == 0)
            points[number(count)] = place();
        return points;
    }

    // Widths go from 0 to 5.9, so lines without width and lines thinner than a pixel occur too.
    RPen pen(QRgb color)
    {
        RPen pen(color, float(number(60)) / 10);
        pen.SetLineCap(LineCap(number(3)));
        pen.SetLineJoin(LineJoin(number(5)));
        if (number(5) == 0)
            pen.SetDashPattern({float(1 + number(9)), float(number(5)), 3});
        return pen;
    }

    void changeMatrix(IRender& render)
    {
        // Starting afresh keeps turns and scalings from piling up over thousands of shapes.
        render.Normalize();
        if (number(2))
            return;
        render.Rotate(number(20));
        render.Scale(1 + number(3) / 2.0, 1);
        render.Translation(number(50), -number(50));
    }

    void drawAtOnce(IRender& render, QRgb color)
    {
        switch (number(6)) {
        case 0:
            return render.FillRect({place(), QSizeF(number(90), number(90))}, pattern, {3, 4});
        case 1:
            return render.DrawImage(pattern, {place(), QSizeF(number(90), number(90))});
        case 2:
            return render.FillCircle(color, ~color, place(), number(60), Gradient::Radial);
        case 3:
            return render.DrawRect(pen(color), QRectF(place(), QSizeF(number(90), number(90))));
        case 4:
            return render.DrawTextHalo(color, number(width), number(height), u"路 Road", 1, {});
        default:
            return render.DrawTextW(color, number(width), number(height), u"路 Road", {.angle = 30});
        }
    }

    std::mt19937 random;
    const int each; ///< so many of one kind of shape, one cannot wait
    RImage pattern;
};

/// A picture of many shapes, each of them drawn at once or as late as possible.
QImage draw(unsigned seed, bool atOnce)
{
    constexpr int shapes = 5000;
    RandomDrawing drawing(seed);
    const auto render = IRender::CreateRender(RenderMode::Map, width, height);
    render->Clear(0xffffffff);
    for (int i = 0; i < shapes; ++i) {
        drawing.drawNext(*render);
        if (atOnce)
            render->GetImage();
    }
    // Copied, so that the result does not depend on the renderer, which ends with this function.
    return render->GetImage().copy();
}

} // namespace

class ShapeQueueTest : public Test
{
    Q_OBJECT

private slots:
    void givesTheSamePicture();
    void forgetsWhatIsCleared();
};

/// Also when several threads draw at the same time.
void ShapeQueueTest::givesTheSamePicture()
{
    constexpr unsigned count = 3;
    std::array<QImage, count> pictures;
    {
        // The threads are joined where this block ends, so the pictures are complete before they
        // are compared. Each thread writes to its own element and needs no lock.
        std::vector<std::jthread> threads;
        for (unsigned seed = 0; seed < count; ++seed)
            threads.emplace_back([seed, &picture = pictures[seed]] { picture = draw(seed, false); });
    }
    for (unsigned seed = 0; seed < count; ++seed)
        QCOMPARE(pictures[seed], draw(seed, true));
}

void ShapeQueueTest::forgetsWhatIsCleared()
{
    RandomDrawing drawing(1);
    const auto render = IRender::CreateRender(RenderMode::Map, width, height);
    // The picture is not fetched in between, so shapes can still be waiting when Clear() comes. A
    // shape left in the queue would show up in GetImage() below.
    for (int i = 0; i < 3000; ++i)
        drawing.drawNext(*render);
    render->Clear();
    QVERIFY(render->IsBitmapEmpty());
    QVERIFY(DrawnPart(render->GetImage()).isEmpty());
}

QTEST_GUILESS_MAIN(ShapeQueueTest)
#include "tst_shape_queue.moc"
