// Draws the pins and markers of the map at 200 % and describes them as point types; README.md lists their
// ids.
//   draw_pins FOLDER        writes pins.txt, and its pictures beside it

#include <cmath>
#include <cstdio>

#include <QDir>
#include <QFile>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QTextStream>

using namespace Qt::StringLiterals;

namespace {

constexpr QRgb white = 0xFFFFFFFF;
constexpr QRgb ink = 0xFF1C2630;
constexpr QRgb blue = 0xFF006FB0;
constexpr QRgb amber = 0xFFFFB300;
constexpr QRgb red = 0xFFD4121E;
constexpr QRgb slate = 0xFF2D3E50;

// Everything below is in pixels at 100 %, seen from the position on the map, y downwards. Pins head north
// until they are turned.

QPointF toward(double heading, double distance)
{
    // Headings run clockwise from north, while y grows downwards: heading 0 gives (0, -distance)
    // and heading 90 gives (distance, 0).
    const double angle = heading * M_PI / 180;
    return distance * QPointF(std::sin(angle), -std::cos(angle));
}

/// A disc about the position and a tip that grows out of it smoothly.
QPainterPath drop(double radius, double tip)
{
    // The angle between the tip and the point where a straight line from the tip just touches the
    // disc, which is why the outline has no kink there. The tip has to lie outside the disc, or
    // the arc cosine has no value. For a radius of 8.8 and a tip of 13.2 it is about 48 degrees.
    const double touching = std::acos(radius / tip) * 180 / M_PI;
    QPainterPath shape(toward(0, tip));
    shape.lineTo(toward(touching, radius));
    // Qt counts angles anticlockwise from the right, so the heading becomes 90 minus itself. The
    // negative sweep goes clockwise around the bottom to the touching point on the other side:
    // about -264 degrees in the example above.
    shape.arcTo(-radius, -radius, 2 * radius, 2 * radius, 90 - touching, 2 * touching - 360);
    shape.closeSubpath();
    return shape;
}

QPainterPath polygon(std::initializer_list<QPointF> corners)
{
    QPainterPath shape;
    shape.addPolygon(QPolygonF(corners));
    // Closing the path matters for the rims: otherwise the stroke would have two ends at the first
    // corner instead of a join.
    shape.closeSubpath();
    return shape;
}

QPainterPath spikes(double outer, double inner)
{
    // Outer and inner corners alternate every 15 degrees, which makes twelve spikes, the first of
    // them pointing north.
    QPolygonF corners;
    for (int i = 0; i < 24; ++i)
        corners << toward(15 * i, i % 2 ? inner : outer);
    QPainterPath shape;
    shape.addPolygon(corners);
    shape.closeSubpath();
    return shape;
}

QPainterPath disc(const QPointF& centre, double radius)
{
    QPainterPath shape;
    shape.addEllipse(centre, radius, radius);
    return shape;
}

QPainterPath plate(const QRectF& rect, double corners)
{
    QPainterPath shape;
    shape.addRoundedRect(rect, corners, corners);
    return shape;
}

// Turns a line into the area it covers, so that it can be united with other shapes, cut out of
// them or given a rim.
QPainterPath stroke(const QPainterPath& line, double width, Qt::PenCapStyle ends = Qt::FlatCap)
{
    QPainterPathStroker stroker;
    stroker.setWidth(width);
    stroker.setCapStyle(ends);
    stroker.setJoinStyle(Qt::RoundJoin);
    return stroker.createStroke(line);
}

/// Its body hangs from the origin. An open shackle has swung to the right.
QPainterPath padlock(QSizeF body, double shackle, double leg, double thickness, bool isOpen)
{
    // A closed shackle is centred. An open one keeps a leg in the body at its right side: with a
    // body 7.2 wide and a shackle radius of 2, the legs stand at 1.6 and 5.6, and the body ends at
    // 3.6.
    const double left = isOpen ? body.width() / 2 - shackle : -shackle;
    QPainterPath bow(QPointF(left, 0.5));
    bow.lineTo(left, -leg);
    bow.arcTo(left, -leg - shackle, 2 * shackle, 2 * shackle, 180, -180);
    // A closed leg reaches half a pixel into the body so that the union has no gap. The free leg
    // of an open shackle stops above the body.
    bow.lineTo(left + 2 * shackle, isOpen ? -0.6 : 0.5);
    return plate({-body.width() / 2, 0, body.width(), body.height()}, 0.7).united(stroke(bow, thickness));
}

/// Draws a rim around a shape, which covers the inner half of it afterwards.
void rim(QPainter& painter, const QPainterPath& shape, const QColor& colour, double width,
         Qt::PenJoinStyle corners = Qt::RoundJoin)
{
    // The pen is twice as wide because half of it falls inside the shape. Rims therefore have to
    // be painted from the widest to the narrowest, and the fill last. The miter limit matters for
    // pointed corners alone, where it keeps spikes from being cut off.
    QPen pen(colour, 2 * width, Qt::SolidLine, Qt::RoundCap, corners);
    pen.setMiterLimit(10);
    painter.strokePath(shape, pen);
}

QColor translucent(QColor colour, double opacity)
{
    colour.setAlphaF(float(opacity));
    return colour;
}

// Vehicles

enum Body
{
    OnLine,
    Parked, ///< for too long
    Alarm,
    OffLine,
    Unknown
};
// The values are added to an id for the legend in describe, where EngineOff gives 9920001 and
// EngineOn 9920002. Another order would change those ids.
enum Engine
{
    EngineNotKnown,
    EngineOff,
    EngineOn
};
// As with Engine, the values become part of ids in the legend: SealClosed gives 9920011 and
// SealOpen 9920012.
enum Seal
{
    SealNotKnown,
    SealClosed,
    SealOpen
};

struct Pin
{
    int id; ///< of heading 0; eleven others follow, one for every 30 degrees
    Body body;
    Engine engine;
    Seal seal;
};
constexpr Pin pins[] = {
    {9902001, OffLine, EngineNotKnown, SealNotKnown},
    {9901001, Unknown, EngineNotKnown, SealNotKnown},
    {9901201, OnLine, EngineOff, SealNotKnown},
    {9901601, OnLine, EngineOn, SealNotKnown},
    {9901101, OnLine, EngineNotKnown, SealClosed},
    {9901501, OnLine, EngineNotKnown, SealOpen},
    {9901301, OnLine, EngineOff, SealClosed},
    {9901401, OnLine, EngineOff, SealOpen},
    {9901701, OnLine, EngineOn, SealClosed},
    {9901801, OnLine, EngineOn, SealOpen},
    {9900001, Alarm, EngineNotKnown, SealNotKnown},
    {9900201, Alarm, EngineOff, SealNotKnown},
    {9900601, Alarm, EngineOn, SealNotKnown},
    {9900101, Alarm, EngineNotKnown, SealClosed},
    {9900501, Alarm, EngineNotKnown, SealOpen},
    {9900301, Alarm, EngineOff, SealClosed},
    {9900401, Alarm, EngineOff, SealOpen},
    {9900701, Alarm, EngineOn, SealClosed},
    {9900812, Alarm, EngineOn, SealOpen},
    {9903001, Parked, EngineNotKnown, SealNotKnown},
    {9903201, Parked, EngineOff, SealNotKnown},
    {9903601, Parked, EngineOn, SealNotKnown},
    {9903101, Parked, EngineNotKnown, SealClosed},
    {9903501, Parked, EngineNotKnown, SealOpen},
    {9903301, Parked, EngineOff, SealClosed},
    {9903401, Parked, EngineOff, SealOpen},
    {9903701, Parked, EngineOn, SealClosed},
    {9403812, Parked, EngineOn, SealOpen},
};

// Draws the body heading north; drawPin has turned the painter already. Each case differs in shape
// as well as in colour.
void drawBody(QPainter& painter, Body body)
{
    // Leaves 1.4 pixels of white around the shape and 0.9 of dark outside that, so the pin stands
    // out on light and dark ground.
    const auto withRims = [&](const QPainterPath& shape, QRgb fill) {
        rim(painter, shape, translucent(ink, 0.92), 1.4 + 0.9);
        rim(painter, shape, white, 1.4);
        painter.fillPath(shape, QColor(fill));
    };
    switch (body) {
    case OnLine:
        return withRims(drop(8.8, 13.2), blue);
    case Unknown:
        return withRims(drop(8.8, 13.2), 0xFF5B6670);
    case Parked:
        return withRims(polygon({{0, -13.4}, {8.2, -6.2}, {8.2, 8.2}, {-8.2, 8.2}, {-8.2, -6.2}}), amber);
    case Alarm: {
        // The tip reaches down to the centre so that it merges with the star without a seam.
        const QPainterPath tip = polygon({{0, -13.4}, {6.6, -5.4}, {0, 0}, {-6.6, -5.4}});
        const QPainterPath shape = spikes(10.6, 8.4).united(tip);
        // Three rims, each partly covered by the next, leave rings of 1.8 white, 2 red and 1.1
        // white from the inside out. Mitred joins keep the spikes sharp in each ring.
        rim(painter, shape, white, 1.8 + 2 + 1.1, Qt::MiterJoin);
        rim(painter, shape, red, 1.8 + 2, Qt::MiterJoin);
        rim(painter, shape, white, 1.8);
        return painter.fillPath(shape, QColor(red));
    }
    case OffLine: {
        const QPainterPath shape = drop(6.2, 10.2);
        rim(painter, shape, translucent(white, 0.85), 0.95 + 1.25);
        painter.fillPath(shape, QColor(0xFFD5D9DC));
        // Here the rim comes after the fill, so both halves of it stay visible and the outline is
        // 1.9 wide, centred on the edge.
        return rim(painter, shape, 0xFF6A737B, 0.95);
    }
    }
}

// Expects a painter that has not been turned. Just the arrow for a running engine needs the
// heading; the dot and the square look the same for every heading.
void drawEngine(QPainter& painter, Engine engine, double heading, QRgb colour)
{
    switch (engine) {
    case EngineNotKnown:
        return painter.fillPath(disc({0, 0}, 2), QColor(colour));
    case EngineOff:
        return painter.fillRect(QRectF(-3.5, -3.5, 7, 7), QColor(colour));
    case EngineOn:
        painter.save();
        painter.rotate(heading);
        painter.fillPath(polygon({{0, -6.4}, {5, 4.2}, {0, 1.9}, {-5, 4.2}}), QColor(colour));
        return painter.restore();
    }
}

/// Around the origin.
void drawSeal(QPainter& painter, bool isOpen)
{
    painter.save();
    // The padlock hangs from the origin, so it is moved up to bring its middle there.
    painter.translate(0, -2);
    const QPainterPath shape = padlock({7.2, 5.6}, 2, isOpen ? 2.2 : 1.7, 1.3, isOpen);
    // The rim contrasts with the padlock: dark around the yellow open one, white around the dark
    // closed one.
    rim(painter, shape, isOpen ? ink : white, 1.1);
    // Without this patch the colour of the pin would show through the closed shackle. It has to
    // come before the padlock, whose edges it overlaps.
    if (!isOpen)
        painter.fillRect(QRectF(-2, -3, 4, 3), QColor(white)); // inside the shackle
    painter.fillPath(shape, QColor(isOpen ? 0xFFFFF03A : ink));
    painter.restore();
}

void drawPin(QPainter& painter, const Pin& pin, int heading)
{
    painter.translate(-6, 0); // the map draws vehicles that far to the right
    painter.save();
    // Just the body turns with the painter. The engine sign gets the heading as a number, and the
    // seal stays upright.
    painter.rotate(heading);
    drawBody(painter, pin.body);
    painter.restore();
    // A vehicle that is off line shows no engine sign, whatever the pin says. On amber the sign is
    // dark, elsewhere white.
    if (pin.body != OffLine)
        drawEngine(painter, pin.engine, heading, pin.body == Parked ? ink : white);
    if (pin.seal != SealNotKnown) {
        // Away from the tip
        const double side = heading >= 90 && heading <= 150 ? -1 : 1;
        // The seal sits at the lower right, or at the lower left for headings 90, 120 and 150,
        // when the tip points to the right or lower right. Alarm pins are larger, so it moves
        // further out.
        painter.translate(pin.body == Alarm ? QPointF(11 * side, 11) : QPointF(9.4 * side, 9.4));
        drawSeal(painter, pin.seal == SealOpen);
    }
}

// Places and marks

/// A capital letter or a sign as high, its middle at the origin.
QPainterPath letter(QChar character, int size)
{
    QFont font(u"DejaVu Sans"_s);
    font.setPixelSize(size);
    font.setBold(true);
    font.setHintingPreference(QFont::PreferNoHinting);
    QPainterPath shape;
    shape.addText(0, 0, font, character);
    const QRectF box = shape.boundingRect();
    // Sideways the letter is centred by its outline, but vertically by the height of capitals,
    // 0.729 of the font size, so different characters share one baseline. At size 13 the baseline
    // lies about 4.7 below the middle.
    return shape.translated(-box.center().x(), size * 0.729 / 2);
}

/// Stands with its tip on the position.
void drawTallPin(QPainter& painter, QChar character, QRgb fill, QRgb colour = white)
{
    // The lift equals the length of the drop's tip. Turned upside down, the drop then ends exactly
    // on the position; the two values of 22.2 have to change together.
    painter.translate(0, -22.2);
    // The path is turned rather than the painter, so the letter drawn afterwards stays upright.
    const QPainterPath shape = QTransform().rotate(180).map(drop(8.5, 22.2));
    rim(painter, shape, ink, 0.9 + 0.7);
    rim(painter, shape, white, 0.9);
    painter.fillPath(shape, QColor(fill));
    painter.fillPath(letter(character, 13), QColor(colour));
}

void drawPastAlarm(QPainter& painter, const QPainterPath& sign)
{
    // A star without a tip, as this mark has no heading. The sign is any path centred on the
    // origin.
    const QPainterPath shape = spikes(11.6, 9.4);
    rim(painter, shape, ink, 1.4 + 0.9);
    rim(painter, shape, white, 1.4);
    painter.fillPath(shape, QColor(red));
    painter.fillPath(sign, QColor(white));
}

QPainterPath lockSign()
{
    // The keyhole is cut out, so the colour beneath shows through it. The whole sign then moves up
    // by one to look centred.
    return padlock({9.3, 6.6}, 2.8, 2.1, 1.65, false).subtracted(disc({0, 3}, 1.33)).translated(0, -1);
}

QPainterPath cardSign()
{
    // The upper stripe is wider than the card, 14 against 12.6, so it cuts through both edges
    // without leaving a sliver.
    const QPainterPath holes = plate({-7, -2.2, 14, 2}, 0).united(plate({-4.7, 1.6, 4.2, 1}, 0));
    return plate({-6.3, -4.3, 12.6, 8.6}, 1).subtracted(holes);
}

void drawPlace(QPainter& painter, const QPainterPath& sign)
{
    // The signs passed in have to fit this 16 x 16 plate around the position.
    const QPainterPath shape = plate({-8, -8, 16, 16}, 1.8);
    rim(painter, shape, ink, 2 + 0.7);
    rim(painter, shape, white, 2);
    painter.fillPath(shape, QColor(slate));
    painter.fillPath(sign, QColor(white));
}

QPainterPath pumpSign()
{
    // The hose leaves the right edge of the pump at 1.4, runs down, turns through a half circle
    // below and rises to the nozzle.
    QPainterPath hose(QPointF(1.4, 0.35));
    hose.lineTo(3.3, 0.35);
    hose.lineTo(3.3, 3.7);
    hose.arcTo(3.3, 2.5, 2.4, 2.4, 180, 180);
    hose.lineTo(5.7, -3);
    hose.lineTo(3.1, -5.4);
    // The window is cut out before the base and the hose are added, so the cut cannot touch them.
    return plate({-5.4, -6, 6.8, 11.5}, 0)
        .subtracted(plate({-3.9, -4.5, 3.9, 3.4}, 0))
        .united(plate({-6.6, 5, 9.2, 1.5}, 0))
        .united(stroke(hose, 1.3, Qt::RoundCap));
}

QPainterPath tankSign()
{
    QPainterPath lid, gap, floor;
    lid.addEllipse(QPointF(0, -3.9), 5.4, 2.4);
    gap.addEllipse(QPointF(0, -3.3), 6.2, 3);
    floor.addEllipse(QPointF(0, 3.9), 5.7, 2.4);
    const QPainterPath fuel = drop(1.8, 3.3).translated(0, 3);
    // The order matters: the gap is wider than the lid and is cut from the tank first, and the lid
    // is added last so that it stays whole. In the middle this leaves a slit of 1.2 between the
    // lid, which ends at -1.5, and the tank, which starts at -0.3.
    return plate({-5.7, -3.3, 11.4, 7.2}, 0).united(floor).subtracted(gap).subtracted(fuel).united(lid);
}

/// Writes the descriptions and the pictures.
class Symbols
{
public:
    explicit Symbols(const QDir& folder) : folder(folder), file(folder.filePath(u"pins.txt"_s))
    {
        // Creating the subfolder creates the target folder as well, which has to exist before
        // pins.txt can be opened in it.
        if (!folder.mkpath(u"pins"_s) || !file.open(QIODevice::WriteOnly))
            fail(file.fileName());
        out.setDevice(&file);
    }

    // Draws one symbol around the origin, saves the part of the picture in use and describes it. A
    // point refers to the shape of the same id.
    template <typename Draw>
    void add(int id, const QString& name, Draw draw)
    {
        constexpr int reach = 48; // no symbol is larger
        constexpr int zoom = 2;
        QImage canvas(2 * zoom * reach, 2 * zoom * reach, QImage::Format_ARGB32_Premultiplied);
        canvas.fill(0);
        QPainter painter(&canvas);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(zoom, zoom);
        // Puts the position on the map in the middle of the canvas of 192 x 192 pixels, so a
        // symbol can reach 48 to each side at 100 %.
        painter.translate(reach, reach);
        draw(painter);
        // Painting has to end before the pixels are read.
        painter.end();

        const QRect used = usedPart(canvas);
        // The distance from the position to the middle of the cropped picture, in its own pixels.
        // A used part of 20 x 40 at (90, 60) has its middle at (100, 80), which is (4, -16) from
        // the centre at 96. It is written as "move 4 16" because y is negated on output.
        const QPoint middle =
            used.topLeft() + QPoint(used.width() / 2, used.height() / 2) - QPoint(zoom * reach, zoom * reach);
        const QString picture = u"pins/%1.png"_s.arg(id);
        if (!canvas.copy(used).save(folder.filePath(picture)))
            fail(picture);
        // The names must not contain a percent sign followed by a digit, since the later arg calls
        // would replace it. The scale of 0.5 brings the picture, drawn at 200 %, back to its size.
        out << u"shape %1 \"%2\"\n    move %3 %4\n    picture %5\n"_s.arg(id)
                   .arg(name)
                   .arg(middle.x())
                   .arg(-middle.y())
                   .arg(picture)
            << u"point %1 \"%2\"\n    shape %1 scale 0.5\n"_s.arg(id).arg(name);
    }

    // Call it after the last symbol. Text may still be in the buffers until here, so an error such
    // as a full disk can show up only now.
    void finish()
    {
        out.flush();
        if (out.status() != QTextStream::Ok || !file.flush())
            fail(file.fileName());
    }

private:
    [[noreturn]] static void fail(const QString& path)
    {
        std::fprintf(stderr, "Cannot write %s\n", qPrintable(path));
        std::exit(1);
    }

    /// What is not transparent, in whole pixels at 100 %.
    static QRect usedPart(const QImage& canvas)
    {
        // Grows by blocks of 2 x 2 pixels, each of which is one pixel at 100 %. Clearing the
        // lowest bit rounds down to the block's start, so x = 91 counts as 90 and 91. Position and
        // size are therefore even, and halving them in add leaves no remainder.
        QRect used;
        for (int y = 0; y < canvas.height(); ++y) {
            for (int x = 0; x < canvas.width(); ++x) {
                if (qAlpha(canvas.pixel(x, y)))
                    used |= QRect(x & ~1, y & ~1, 2, 2);
            }
        }
        return used;
    }

    QDir folder;
    // Declared before the stream that writes to it, so it is destroyed after the stream.
    QFile file;
    QTextStream out;
};

void describe(Symbols& symbols)
{
    for (const Pin& pin : pins) {
        // Heading i times 30 degrees gets the pin's id plus i, so heading 90 of pin 9901201 is
        // 9901204.
        for (int i = 0; i < 12; ++i) {
            symbols.add(pin.id + i, u"车辆 Vehicle %1"_s.arg(pin.id + i),
                        [&](QPainter& painter) { drawPin(painter, pin, 30 * i); });
        }
    }

    symbols.add(9910001, u"加油站 Petrol station"_s,
                [](QPainter& painter) { drawPlace(painter, pumpSign()); });
    symbols.add(9910003, u"油库 Oil depot"_s, [](QPainter& painter) { drawPlace(painter, tankSign()); });
    symbols.add(9910005, u"停车场 Car park"_s,
                [](QPainter& painter) { drawPlace(painter, letter(u'P', 15)); });

    // The letters A to Z take the ids 9910064 to 9910089; the next one, 9910090, is in use below.
    for (int i = 0; i < 26; ++i) {
        const QChar character(u'A' + i);
        symbols.add(9910064 + i, u"搜索结果 Search result %1"_s.arg(character),
                    [&](QPainter& painter) { drawTallPin(painter, character, 0xFF6B35B8); });
    }
    symbols.add(9910038, u"起点 Start"_s, [](QPainter& painter) { drawTallPin(painter, u'S', 0xFF3D7712); });
    symbols.add(9910090, u"停车超时 Parked too long"_s,
                [](QPainter& painter) { drawTallPin(painter, u'P', amber, ink); });
    symbols.add(9910063, u"报警位置 Alarm position"_s,
                [](QPainter& painter) { drawTallPin(painter, u'!', red); });
    symbols.add(9910117, u"刷卡报警 Card alarm"_s,
                [](QPainter& painter) { drawPastAlarm(painter, cardSign()); });
    symbols.add(9910118, u"锁报警 Lock alarm"_s,
                [](QPainter& painter) { drawPastAlarm(painter, lockSign()); });

    // For the legend
    symbols.add(9920020, u"在线 On line"_s, [](QPainter& painter) {
        // The id is not used in drawing, so 0 will do.
        drawPin(painter, {0, OnLine, EngineNotKnown, SealNotKnown}, 30);
    });
    for (const Engine engine : {EngineOff, EngineOn}) {
        symbols.add(9920000 + engine, engine == EngineOn ? u"启动 Engine on"_s : u"熄火 Engine off"_s,
                    [&](QPainter& painter) {
                        // A plain disc without tip or rims serves as the ground, and heading 0
                        // lets the arrow point up.
                        painter.fillPath(disc({0, 0}, 8.8), QColor(blue));
                        drawEngine(painter, engine, 0, white);
                    });
    }
    for (const Seal seal : {SealClosed, SealOpen}) {
        symbols.add(9920010 + seal, seal == SealOpen ? u"锁开启 Lock open"_s : u"锁关闭 Lock closed"_s,
                    [&](QPainter& painter) {
                        painter.scale(1.45, 1.45);
                        // The shift comes after the scaling, so it is enlarged too. The open
                        // shackle sticks out to the right, which the move to the left makes up
                        // for.
                        painter.translate(seal == SealOpen ? -1.2 : 0, 1.4); // into the middle
                        drawSeal(painter, seal == SealOpen);
                    });
    }
}

} // namespace

int main(int argc, char** argv)
{
    // Has to exist before letters are turned into paths, since fonts need it. Qt removes the
    // options it knows from argc, so the count is checked afterwards.
    QGuiApplication application(argc, argv);
    if (argc != 2) {
        std::fputs("draw_pins FOLDER\n", stderr);
        return 1;
    }
    Symbols symbols(QDir(application.arguments()[1]));
    describe(symbols);
    // Errors while writing end the program inside Symbols, so reaching the end of main means
    // success.
    symbols.finish();
}
