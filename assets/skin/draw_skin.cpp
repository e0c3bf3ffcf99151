// Draws the program's pictures from the list in images.txt.
//   draw_skin LIST ICON-FONT TARGET-FOLDER

#include <cstdio>

#include <ft2build.h>
#include FT_FREETYPE_H

#include <QDir>
#include <QFile>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QHash>
#include <QImageWriter>
#include <QMetaEnum>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>
#include <QRegularExpression>

#include "program/controls/theme.h"
#include "support/base/bytes.h"

using namespace Qt::StringLiterals;

namespace {

// Prints the reason to stderr and ends the program with exit code 1. Callers rely on its not
// returning: none of them handles the case after the call.
[[noreturn]] void fail(const QString& reason)
{
    std::fprintf(stderr, "%s\n", qPrintable(reason));
    std::exit(1);
}

/// The icon font: outlines by the names of its glyphs.
class IconFont
{
public:
    explicit IconFont(const QString& path) : path(path)
    {
        // FreeType returns zero for success, so any other value ends the program. The second call
        // runs only if the first one succeeded, and face 0 is the first in the font file.
        if (FT_Init_FreeType(&library) || FT_New_Face(library, QFile::encodeName(path), 0, &face))
            fail(u"No icon font at %1"_s.arg(path));
    }

    /// A glyph in a square of the given size whose top left corner is the origin.
    QPainterPath glyph(const QString& name, int size) const
    {
        // FreeType looks the glyph up by name, which QRawFont cannot do. Index 0 is the font's
        // placeholder for missing glyphs, so it counts as not found here.
        const FT_UInt index = FT_Get_Name_Index(face, name.toLatin1().constData());
        if (!index)
            fail(u"The icon font has no glyph \"%1\""_s.arg(name));
        // The index is valid in QRawFont because both libraries read the same file. Without
        // hinting the outline keeps its true shape at each scale.
        QRawFont font(path, size, QFont::PreferNoHinting);
        // The outline comes with its baseline at y = 0. Moving it down by the ascender puts the
        // top of the glyph's square there instead: with an ascender of 900 in 1000 units per em, a
        // glyph of size 20 moves down by 18. The cast to double keeps the division from being cut
        // to a whole number.
        return font.pathForGlyph(index).translated(0, size * double(face->ascender) / face->units_per_EM);
    }

private:
    QString path;
    FT_Library library = nullptr;
    FT_Face face = nullptr;
};

// The values serve as indices: they pick the entry in the colour tables of the button methods and
// the column in a strip. A new order here means a new order in each of those tables.
enum State
{
    Normal,
    Hover,
    Pressed,
    Disabled
};
const State states[] = {Normal, Hover, Pressed, Disabled};

// Turns a name from the list into a colour by way of the names of the enumerators of
// Theme::Colour, whose values are RGB numbers. A name that is not among them ends the program. The
// result is opaque, since QColor ignores the alpha byte of a QRgb.
QColor colour(const QString& name)
{
    bool known = false;
    const int value = QMetaEnum::fromType<Theme::Colour>().keyToValue(name.toLatin1(), &known);
    if (!known)
        fail(u"The theme has no colour \"%1\""_s.arg(name));
    return QRgb(value);
}

QColor translucent(QColor colour, double opacity)
{
    colour.setAlphaF(float(opacity));
    return colour;
}

// Reads "24x16" as 24 by 16. Text without exactly one x gives an invalid size rather than an
// error, because drawLine passes in the second word of each line before it knows whether that word
// is a size.
QSize sizeOf(const QString& text)
{
    const QStringList parts = text.split(u'x');
    return parts.size() == 2 ? QSize(parts[0].toInt(), parts[1].toInt()) : QSize();
}

/// Everything at one scale, by file name.
class Skin
{
public:
    // Keeps a reference to the font, which has to outlive the skin. Coordinates in the drawing
    // methods are those at scale 1; picture sets the painter up to multiply them.
    Skin(const IconFont& icons, int scale) : icons(icons), scale(scale) {}

    void drawLine(const QStringList& words);
    void save(const QDir& target) const;

private:
    /// Draws one picture of each size given to the file, or to its place in it.
    template <typename Draw>
    void picture(const QStringList& names, QSize size, Draw draw);
    /// Draws a button: its four states side by side.
    template <typename Draw>
    void strip(const QStringList& names, QSize size, Draw draw);

    void glyph(QPainter& painter, QRect box, const QString& name, int size, const QColor& colour) const;
    static void outlined(QPainter& painter, QRect box, const QColor& fill, const QColor& line,
                         int radius = 3);
    void iconButton(QPainter& painter, QRect box, State state, int size, const QString& glyphName) const;
    void toolButton(QPainter& painter, QRect box, State state, const QString& glyphName) const;
    void mapButton(QPainter& painter, QRect box, State state, int size, const QString& glyphName) const;
    void mapStrip(QPainter& painter) const;
    void mapCursor(QPainter& painter, const QString& glyphName) const;
    static void layout(QPainter& painter, QRect box, State state, int columns, const QString& largeWindows);
    static void emblem(QPainter& painter, QRectF box);
    static void sign(QPainter& painter, int height);
    static void splash(QPainter& painter, QSize size);

    const IconFont& icons;
    int scale;
    // Set by a "folder" line and put before the names of the pictures that follow it, until the
    // next such line.
    QString folder;
    // Keyed by folder and file name. Several lines can draw into the same image, so the images
    // stay here until save writes them.
    QHash<QString, QImage> images;
};

// Calls draw once for each name, with the painter's origin at the top left corner of the place
// meant for it. The draw function need not know about the scale or about other pictures in the
// same file.
template <typename Draw>
void Skin::picture(const QStringList& names, QSize size, Draw draw)
{
    // A name may be followed by a column, as in "a.png:2", or by a position, as in "a.png:30,8".
    // Without either, the picture goes to the top left corner.
    static const QRegularExpression place(u"^([^:]+)(?::(\\d+)(?:,(\\d+))?)?$"_s);
    for (const QString& name : names) {
        const auto match = place.match(name);
        QPoint at;
        // The third group has to be tested first, since the second is captured in both forms. For
        // a size of 16 x 16, ":2" means x = 32, while ":30,8" is taken as it stands. In a strip
        // the size is that of all four states together, so columns count whole strips.
        if (match.hasCaptured(3))
            at = {match.captured(2).toInt(), match.captured(3).toInt()};
        else if (match.hasCaptured(2))
            at = {match.captured(2).toInt() * size.width(), 0};

        // The index operator adds an empty image the first time a file is named. The reference
        // lets the code below replace that image in place.
        QImage& image = images[folder + u'/' + match.captured(1)];
        const QRect box(at, size);
        // The size needed so far, in units of scale 1. QRect's right and bottom are the last
        // pixels inside, hence the + 1: a 16 x 16 box at column 2 ends at 47 and needs a width of
        // 48. The image never shrinks, so earlier pictures in it are kept.
        const QSize needed = (image.size() / scale).expandedTo({box.right() + 1, box.bottom() + 1});
        // The image is replaced before the painter is created, because a painter stays bound to
        // the image it began on. Copying a rectangle larger than the image keeps the old pixels
        // and leaves the added ones transparent.
        if (image.size() != needed * scale)
            image = image.isNull() ? QImage(needed * scale, QImage::Format_ARGB32_Premultiplied)
                                   : image.copy(QRect({}, needed * scale));
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(scale, scale);
        // Source mode overwrites the box with transparency; in the usual mode a transparent fill
        // would change nothing. This is needed because a new QImage starts with undefined pixels,
        // and it also removes what an earlier line drew in the same place.
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.fillRect(box, Qt::transparent);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        // Comes after the scaling, so the position is multiplied too: at scale 2, x = 32 lands on
        // pixel 64.
        painter.translate(at);
        draw(painter);
    }
}

template <typename Draw>
void Skin::strip(const QStringList& names, QSize size, Draw draw)
{
    // Goes through picture with four times the width, so that one name stands for the whole strip.
    // For a width of 24, Pressed has the value 2 and gets the box that starts at x = 48. The same
    // painter serves all four states, so a draw function has to undo any setting that would
    // disturb the next one.
    picture(names, {size.width() * 4, size.height()}, [&](QPainter& painter) {
        for (const State state : states) {
            const QRect box({state * size.width(), 0}, size);
            // Fully transparent pixels would take no clicks.
            painter.fillRect(box, QColor(0, 0, 0, 1));
            draw(painter, box, state);
        }
    });
}

void Skin::glyph(QPainter& painter, QRect box, const QString& name, int size, const QColor& colour) const
{
    // Centres the glyph's square in the box. Whole-number division drops half a pixel: a glyph of
    // 16 in a box of 21 starts 2 pixels in. A glyph larger than its box sticks out on both sides.
    const QPoint corner = box.topLeft() + QPoint((box.width() - size) / 2, (box.height() - size) / 2);
    painter.fillPath(icons.glyph(name, size).translated(corner), colour);
}

void Skin::outlined(QPainter& painter, QRect box, const QColor& fill, const QColor& line, int radius)
{
    painter.setPen(line);
    painter.setBrush(fill);
    // The pen is one unit wide and centred on the path. Moving the path in by half a unit makes
    // the line fill whole pixels and stay inside the box.
    painter.drawRoundedRect(QRectF(box).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
}

void Skin::iconButton(QPainter& painter, QRect box, State state, int size, const QString& glyphName) const
{
    // Low buttons get a smaller radius. Normal and Disabled have no ground of their own and show
    // just the glyph.
    const int radius = box.height() < 18 ? 2 : 3;
    if (state == Hover)
        outlined(painter, box, translucent(Qt::white, 0.13), Qt::transparent, radius);
    if (state == Pressed)
        outlined(painter, box, QColor(Theme::well), QColor(Theme::edge), radius);
    // The glyph's name may carry the colour for the pressed state after a colon, as in
    // "name:accent". Without a colon this part is empty and the theme's usual colour is used. The
    // table is built for each state, so an unknown colour is reported even before the pressed
    // state is drawn.
    const QString selected = glyphName.section(u':', 1);
    const QColor colours[] = {Theme::icon, Theme::strongText,
                              selected.isEmpty() ? QColor(Theme::iconSelected) : colour(selected),
                              translucent(Qt::white, 0.28)};
    glyph(painter, box, glyphName.section(u':', 0, 0), size, colours[state]);
}

void Skin::toolButton(QPainter& painter, QRect box, State state, const QString& glyphName) const
{
    const QColor grounds[] = {Theme::bar, Theme::pane, Theme::well, Theme::bar};
    const QColor colours[] = {Theme::icon, Theme::icon, Theme::iconSelected, Theme::disabled};
    painter.fillRect(box, grounds[state]);
    // The glyph is centred in a square at the left end, as wide as the button is high. In a wider
    // button the rest stays free.
    glyph(painter, {box.left(), box.top(), box.height(), box.height()}, glyphName, 22, colours[state]);
    // A line three pixels high along the bottom edge marks the pressed state. It is painted last
    // so that it lies over the ground.
    if (state == Pressed)
        painter.fillRect(box.adjusted(0, box.height() - 3, 0, 0), QColor(Theme::accent));
}

void Skin::mapButton(QPainter& painter, QRect box, State state, int size, const QString& glyphName) const
{
    const QColor grounds[] = {Theme::ground, Theme::pane, Theme::well, Theme::ground};
    painter.fillRect(box, grounds[state]);
    // A dash in the list asks for a button without a glyph; just the ground is drawn.
    if (glyphName == "-"_L1)
        return;
    // In a box more than twice as wide as high, the glyph moves to a square at the right end. A
    // box from 0 to 59 with a height of 20 has its left edge moved to 40, which leaves 40 to 59.
    if (box.width() > 2 * box.height())
        box.setLeft(box.right() + 1 - box.height());
    glyph(painter, box, glyphName, size,
          state == Disabled  ? QColor(Theme::disabled)
          : state == Pressed ? QColor(Theme::iconSelected)
                             : QColor(Theme::text));
}

/// Four arrows, and the track of a slider between plus and minus.
void Skin::mapStrip(QPainter& painter) const
{
    // The numbers below fit the 45 x 208 picture that drawLine asks for: the disc takes the full
    // width, and the rounded plate ends at 53 + 155 = 208. The track runs from 77 to 183, between
    // the box of the plus, which ends at 70, and that of the minus, which starts at 189.
    painter.setPen(Qt::NoPen);
    painter.setBrush(translucent(Theme::ground, 0.94));
    painter.drawEllipse(0, 0, 45, 45);
    painter.drawRoundedRect(12, 53, 22, 155, 4, 4);
    painter.fillRect(22, 77, 2, 106, QColor(Theme::disabled));
    const QColor white(Theme::strongText);
    glyph(painter, {15, 1, 16, 16}, u"chevron-up"_s, 16, white);
    glyph(painter, {1, 15, 16, 16}, u"chevron-left"_s, 16, white);
    glyph(painter, {15, 28, 16, 16}, u"chevron-down"_s, 16, white);
    glyph(painter, {28, 15, 16, 16}, u"chevron-right"_s, 16, white);
    glyph(painter, {16, 56, 14, 14}, u"plus"_s, 14, white);
    glyph(painter, {16, 189, 14, 14}, u"minus"_s, 14, white);
}

/// Seen on any map: white with a dark edge.
void Skin::mapCursor(QPainter& painter, const QString& glyphName) const
{
    // The fill hides the inner half of the two pixels wide black stroke, so one pixel of edge
    // remains outside the shape. Cross and glyph are drawn one after the other, each with an edge
    // of its own.
    const auto draw = [&](const QPainterPath& shape) {
        painter.strokePath(shape, QPen(Qt::black, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.fillPath(shape, Qt::white);
    };
    // The four arms leave a gap from 13 to 18 around the centre at 15.5, so the spot pointed at
    // stays visible. The glyph below starts at 18 and, at 13 pixels, ends at 31, just inside the
    // 32 of the cursor.
    QPainterPath cross;
    for (const QRectF& arm :
         {QRectF(15, 5, 1, 8), QRectF(15, 18, 1, 8), QRectF(5, 15, 8, 1), QRectF(18, 15, 8, 1)})
        cross.addRect(arm);
    draw(cross);
    draw(icons.glyph(glyphName, 13).translated(18, 18));
}

// Draws a grid with as many rows as columns, then the larger windows over it. Those are given as
// "column,row,cells", separated by semicolons, and each entry needs all three numbers; "0,0,2"
// covers two by two cells from the top left.
void Skin::layout(QPainter& painter, QRect box, State state, int columns, const QString& largeWindows)
{
    const QColor lines[] = {Theme::icon, Theme::strongText, Theme::iconSelected, Theme::disabled};
    const QColor grounds[] = {Qt::transparent, Theme::button, Theme::well, Qt::transparent};
    painter.fillRect(box, grounds[state]);
    // The frames lie on whole pixels and stay sharp without smoothing. It is switched on again at
    // the end because the next state is drawn with the same painter.
    painter.setRenderHint(QPainter::Antialiasing, false);
    // One more is taken off at the right and bottom because the last frame line falls on left +
    // width. In a 40 x 32 box the screen starts at 4 with a width of 31, so the last line is at 35
    // and a margin of 4 remains on both sides.
    const QRect screen = box.adjusted(4, 4, -5, -5);
    const auto frame = [&](int column, int row, int cells) {
        const auto x = [&](int n) { return screen.left() + screen.width() * n / columns; };
        const auto y = [&](int n) { return screen.top() + screen.height() * n / columns; };
        // Both corners belong to the rectangle, so neighbouring windows share a line. With two
        // columns and a screen from 4 with a width of 31, the windows span 4 to 19 and 19 to 35.
        const QRect window(QPoint(x(column), y(row)), QPoint(x(column + cells), y(row + cells)));
        painter.fillRect(window, lines[state]);
        // The inside is replaced, not blended: an almost transparent colour laid over the filled
        // rectangle would leave it looking solid. Its opacity of 1 keeps the inside open to
        // clicks.
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.fillRect(window.adjusted(1, 1, -1, -1),
                         grounds[state].alpha() ? grounds[state] : QColor(0, 0, 0, 1));
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    };
    for (int cell = 0; cell < columns * columns; ++cell)
        frame(cell % columns, cell / columns, 1);
    // A dash stands for no larger windows. They come after the small ones, since filling their
    // inside wipes out the lines of the cells they cover.
    if (largeWindows != "-"_L1) {
        for (const QString& large : largeWindows.split(u';')) {
            const QStringList place = large.split(u',');
            frame(place[0].toInt(), place[1].toInt(), place[2].toInt());
        }
    }
    painter.setRenderHint(QPainter::Antialiasing);
}

/// A "D" that a road runs through.
void Skin::emblem(QPainter& painter, QRectF box)
{
    // The shape is a little narrower than high. Its right side is half a circle with the full
    // height as its diameter: for a height of 100 the width is 94, and the straight top edge ends
    // at 44, where the arc begins.
    const double height = box.height(), width = height * 0.94;
    QPainterPath shape(box.topLeft());
    shape.lineTo(box.left() + width - height / 2, box.top());
    shape.arcTo(box.left() + width - height, box.top(), height, height, 90, -180);
    shape.lineTo(box.bottomLeft());
    // The road is widened into an area and cut out of the letter, so whatever lies behind the
    // emblem shows through it.
    QPainterPath road;
    road.moveTo(box.left() + width * 0.2, box.top() + height * 0.83);
    road.lineTo(box.left() + width * 0.7, box.top() + height * 0.24);
    QPainterPathStroker stroker;
    stroker.setWidth(height * 0.13);
    painter.fillPath(shape.subtracted(stroker.createStroke(road)), QColor(Theme::accent));
}

const QString programName = u"Dunmarrow"_s;

// Used both to draw the name and to measure it, so that the width worked out in drawLine fits what
// sign draws. The letters take four fifths of the height, rounded down: 35 pixels for 44.
QFont nameFont(int height)
{
    QFont font(u"Open Sans"_s);
    font.setPixelSize(height * 4 / 5);
    font.setWeight(QFont::DemiBold);
    return font;
}

void Skin::sign(QPainter& painter, int height)
{
    emblem(painter, QRectF(0, 0, height, height));
    painter.setFont(nameFont(height));
    painter.setPen(Theme::strongText);
    // The text starts a quarter of the height after the emblem. The rectangle is far wider than
    // needed; the drawing does not depend on the measured width.
    painter.drawText(QRect(height * 5 / 4, 0, height * 10, height), Qt::AlignVCenter, programName);
}

void Skin::splash(QPainter& painter, QSize size)
{
    const QRectF box({}, size);
    QPainterPath card;
    card.addRoundedRect(box.adjusted(0.5, 0.5, -0.5, -0.5), 6, 6);
    QLinearGradient sky(box.topLeft(), box.bottomLeft());
    sky.setColorAt(0, 0x3C4143);
    sky.setColorAt(1, 0x232425);
    painter.fillPath(card, sky);

    // A road in perspective: everything meets at the vanishing point.
    painter.save();
    // Keeps the road inside the rounded card. The clip is undone by the restore below, before the
    // border is drawn, so that it cannot cut into the border.
    painter.setClipPath(card);
    const QPointF far(size.width() * 0.785, size.height() * 0.40);
    const double near = size.height() - far.y();
    // Maps a place on the road to the picture. Depth is 0 at the vanishing point and 1 at the
    // bottom edge; side is measured in multiples of the distance between the two. In a 500 x 300
    // picture the vanishing point is (392.5, 120), so side -0.75 at depth 1 gives (257.5, 300).
    const auto at = [&](double side, double depth) { return far + QPointF(side * near, near) * depth; };
    QPainterPath road(far);
    road.lineTo(at(-2.2, 1));
    road.lineTo(at(2.2, 1));
    QLinearGradient fade(far, at(0, 1));
    fade.setColorAt(0, Qt::transparent);
    fade.setColorAt(0.4, QColor(255, 255, 255, 14));
    painter.fillPath(road, fade);
    // Draws a stretch of a line on the road between two depths. The width is taken to either side
    // of the centre and shrinks with depth like everything else. Stretches that end nearer to the
    // viewer are more opaque: one ending at 0.118 reaches about 0.32, and from 0.8 on the limit of
    // 1 applies.
    const auto line = [&](double side, double width, const QColor& colour, double from, double to) {
        const QPointF corners[] = {at(side - width, from), at(side + width, from), at(side + width, to),
                                   at(side - width, to)};
        QLinearGradient light(size.width() * 0.35, 0, far.x(), 0); // none where the words will stand
        light.setColorAt(0, translucent(colour, 0));
        light.setColorAt(1, translucent(colour, qMin(1.0, 0.2 + to)));
        painter.setPen(Qt::NoPen);
        painter.setBrush(light);
        painter.drawPolygon(corners, 4);
    };
    line(-2.0, 0.02, Theme::disabled, 0.05, 1);
    line(2.0, 0.02, Theme::disabled, 0.05, 1);
    // Each dash starts 1.5 times as far from the vanishing point as the one before and ends at
    // 1.18 times its own start, so dashes and gaps grow in proportion. Starting at 0.1 this gives
    // six dashes, the last one from about 0.76 to 0.90.
    for (double from = 0.1; from < 1; from *= 1.5) {
        line(-0.75, 0.04, Theme::accent, from, from * 1.18);
        line(0.75, 0.04, Theme::disabled, from, from * 1.18);
    }
    painter.restore();

    painter.setPen(Theme::line);
    painter.setBrush(Qt::NoBrush);
    painter.drawPath(card);
    painter.translate(40, 54);
    sign(painter, 44);
}

// The first word picks the kind of picture; the file names come last and are handed on to picture
// or strip. The caller has to pass at least one word. The lambdas may capture local variables by
// reference because they run before this method returns.
void Skin::drawLine(const QStringList& words)
{
    const QString& kind = words[0];
    const QSize size = sizeOf(words.value(1));
    // Each branch also checks the number of words, so a known kind with too few of them ends in
    // the error at the bottom instead of reading past the list.
    if (kind == "folder"_L1 && words.size() == 2) {
        folder = words[1];
    } else if (kind == "icon"_L1 && words.size() > 4) {
        strip(words.sliced(4), size, [&](QPainter& painter, QRect box, State state) {
            iconButton(painter, box, state, words[2].toInt(), words[3]);
        });
    } else if (kind == "tool"_L1 && words.size() > 3) {
        strip(words.sliced(3), size,
              [&](QPainter& painter, QRect box, State state) { toolButton(painter, box, state, words[2]); });
    } else if (kind == "tab"_L1 && words.size() > 2) {
        const QColor grounds[] = {Theme::bar, Theme::ground, Theme::pane, Theme::bar};
        strip(words.sliced(2), size,
              [&](QPainter& painter, QRect box, State state) { painter.fillRect(box, grounds[state]); });
    } else if ((kind == "button"_L1 || kind == "main"_L1) && words.size() > 2) {
        using namespace Theme;
        const Colour ordinary[][2] = {{button, buttonLine},
                                      {buttonHover, buttonHoverLine},
                                      {well, edge},
                                      {buttonDisabled, buttonDisabledLine}};
        const Colour main[][2] = {{accentFill, accent},
                                  {mainHover, mainHoverLine},
                                  {mainPressed, mainPressed},
                                  {buttonDisabled, buttonDisabledLine}};
        // Both tables have the same type, so one reference can stand for either. The rows follow
        // the order of State, with the fill first and the line second.
        const auto& colours = kind == "main"_L1 ? main : ordinary;
        strip(words.sliced(2), size, [&](QPainter& painter, QRect box, State state) {
            outlined(painter, box, QColor(colours[state][0]), QColor(colours[state][1]));
        });
    } else if (kind == "windows"_L1 && words.size() > 3) {
        // The size is fixed here rather than read from the list.
        strip(words.sliced(3), {40, 32}, [&](QPainter& painter, QRect box, State state) {
            layout(painter, box, state, words[1].toInt(), words[2]);
        });
    } else if (kind == "glyph"_L1 && words.size() > 5) {
        picture(words.sliced(5), size, [&](QPainter& painter) {
            // The fourth value is the glyph's colour, optionally followed by a colon and the
            // colour of a rounded ground behind it.
            const QString ground = words[4].section(u':', 1);
            if (!ground.isEmpty())
                outlined(painter, {{}, size}, colour(ground), colour(ground));
            glyph(painter, {{}, size}, words[3], words[2].toInt(), colour(words[4].section(u':', 0, 0)));
        });
    } else if (kind == "bar"_L1 && words.size() > 3) {
        picture(words.sliced(3), size, [&](QPainter& painter) {
            // Bars up to four pixels high get a radius of 1, since a radius of 3 would be more
            // than half their height.
            outlined(painter, {{}, size}, colour(words[2]), colour(words[2]), size.height() > 4 ? 3 : 1);
        });
    } else if (kind == "cursor"_L1 && words.size() > 2) {
        picture(words.sliced(2), {32, 32}, [&](QPainter& painter) {
            const QPainterPath arrow = icons.glyph(words[1], 28).translated(2, 2);
            painter.strokePath(arrow, QPen(Qt::black, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            painter.fillPath(arrow, Qt::white);
        });
    } else if (kind == "map"_L1 && words.size() > 4) {
        strip(words.sliced(4), size, [&](QPainter& painter, QRect box, State state) {
            mapButton(painter, box, state, words[2].toInt(), words[3]);
        });
    } else if (kind == "mapcursor"_L1 && words.size() > 2) {
        picture(words.sliced(2), {32, 32}, [&](QPainter& painter) { mapCursor(painter, words[1]); });
    } else if (kind == "mapstrip"_L1 && words.size() == 3) {
        // One line makes two files: the strip under the first name and the slider's handle,
        // centred in 24 x 14, under the second.
        picture({words[1]}, {45, 208}, [&](QPainter& painter) { mapStrip(painter); });
        picture({words[2]}, {24, 14}, [&](QPainter& painter) {
            outlined(painter, {4, 3, 16, 8}, QColor(Theme::strongText), QColor(Theme::strongText), 1);
        });
    } else if (kind == "emblem"_L1 && words.size() > 2) {
        const int height = words[1].toInt();
        // The emblem is 0.94 of its height wide, so moving it by 0.03 centres it in the square
        // picture.
        picture(words.sliced(2), {height, height},
                [&](QPainter& painter) { emblem(painter, QRectF(height * 0.03, 0, height, height)); });
    } else if (kind == "sign"_L1 && words.size() > 2) {
        const int height = words[1].toInt();
        // The width is the start of the text, as in sign, plus the measured length of the name.
        // Change both together.
        const int width = height * 5 / 4 + QFontMetrics(nameFont(height)).horizontalAdvance(programName);
        picture(words.sliced(2), {width, height}, [&](QPainter& painter) { sign(painter, height); });
    } else if (kind == "splash"_L1 && words.size() > 2) {
        picture(words.sliced(2), size, [&](QPainter& painter) { splash(painter, size); });
    } else {
        fail(u"What does this line mean? %1"_s.arg(words.join(u' ')));
    }
}

/// A bitmap file with opacity, which Qt reads but does not write.
QByteArray bitmapFile(const QImage& image)
{
    // Bitmaps with a positive height store their bottom row first, hence the mirroring. The format
    // with unmultiplied colours is used because the images are kept premultiplied. At four bytes a
    // pixel the rows need no padding.
    const QImage pixels = image.convertToFormat(QImage::Format_ARGB32).mirrored();
    const quint32 headers = 14 + 108;
    ByteWriter file;
    file.write(QByteArrayView("BM"));
    file.write(headers + quint32(pixels.sizeInBytes()));
    file.write(quint32(0));
    file.write(headers);
    // These fifteen values take 60 bytes and the 48 zero bytes after them complete the header of
    // 108. The fourth value packs two 16-bit fields into one: one plane and 32 bits per pixel.
    for (const quint32 value : {108u, quint32(image.width()), quint32(image.height()), 1u | 32u << 16,
                                3u, // the channels' masks follow
                                quint32(pixels.sizeInBytes()), 0u, 0u, 0u, 0u, 0xFF0000u, 0xFF00u, 0xFFu,
                                0xFF000000u, 0x73524742u}) // sRGB
        file.write(value);
    file.write(QByteArray(48, '\0')); // end points and gamma, unused with sRGB
    file.write(QByteArrayView(reinterpret_cast<const char*>(pixels.constBits()), pixels.sizeInBytes()));
    return file.bytes();
}

void Skin::save(const QDir& target) const
{
    for (auto image = images.begin(); image != images.end(); ++image) {
        QString name = image.key();
        if (scale > 1)
            name.insert(name.lastIndexOf(u'.'), u"@%1x"_s.arg(scale));
        const QString path = target.filePath(name);
        // The key may contain folders, which have to exist before the file can be opened.
        target.mkpath(QFileInfo(path).path());
        bool written;
        if (name.endsWith(".bmp"_L1)) {
            QFile file(path);
            const QByteArray bytes = bitmapFile(image.value());
            // A short write or a failed flush counts as a failure too, so a full disk does not
            // leave a broken file unnoticed.
            written = file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush();
        } else {
            written = QImageWriter(path).write(image.value());
        }
        if (!written)
            fail(u"Cannot write %1"_s.arg(path));
    }
}

} // namespace

int main(int argc, char** argv)
{
    // Fonts and their measurements in Qt need an application object, so it comes before any
    // drawing.
    QGuiApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() != 4)
        fail(u"draw_skin LIST ICON-FONT TARGET-FOLDER"_s);
    QFile list(arguments[1]);
    if (!list.open(QIODevice::ReadOnly | QIODevice::Text))
        fail(u"No list at %1"_s.arg(arguments[1]));
    const QStringList lines = QString::fromUtf8(list.readAll()).split(u'\n');

    const IconFont icons(arguments[2]);
    // The whole list is drawn anew for each scale, so outlines are sharp at 2 rather than
    // enlarged. A new Skin also starts without a folder or images from the first pass.
    for (const int scale : {1, 2}) {
        Skin skin(icons, scale);
        for (const QString& line : lines) {
            // Blank lines and lines that start with # are skipped. Repeated spaces between words
            // do no harm.
            if (!line.trimmed().isEmpty() && !line.startsWith(u'#'))
                skin.drawLine(line.split(u' ', Qt::SkipEmptyParts));
        }
        // Files are written after the last line, since any line may still add to a picture begun
        // earlier.
        skin.save(QDir(arguments[3]));
    }
}
