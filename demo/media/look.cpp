/*
 * Paints one picture of a scene with all that a camera's look adds, and returns it as planes for
 * the encoder or as a JPEG file. The scene is drawn as the camera's view shows it, then the name
 * and the caption strip on top, unmoved by the view. Colours and covers are applied last, to the
 * finished planes. A LookPainter reuses its image and its caption strip from one picture to the
 * next.
 */
#include "demo/media/look.h"

#include <cmath>
#include <span>

#include <QBuffer>
#include <QGuiApplication>
#include <QPainter>

#include "demo/wire/message.h"

namespace demo {

using namespace Qt::StringLiterals;

namespace {

void writeName(QPainter& painter, const Look& look)
{
    // Programs without a GUI have no fonts.
    if (look.name.isEmpty() || !qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
        return;
    QFont font(QStringList{u"Open Sans"_s, u"WenQuanYi Micro Hei"_s});
    font.setPixelSize(18);
    painter.setFont(font);
    // In units of a picture of 640 by 360. It ends at 328, above the caption, which takes the
    // lowest fifteenth from 336 on.
    const QRectF room(12, 8, 616, 320);
    // A dark copy one unit lower and to the right keeps the white name readable on bright scenes.
    painter.setPen(QColor(20, 20, 20));
    painter.drawText(room.translated(1, 1), int(look.namePlace), look.name);
    painter.setPen(Qt::white);
    painter.drawText(room, int(look.namePlace), look.name);
}

/// Changes brightness and colours above the caption. Planes as the encoder takes them.
void colour(QByteArray& planes, QSize size, const Look::Colours& colours)
{
    if (colours == Look::Colours())
        return;
    const auto clamped = [](double value) { return char(uchar(std::clamp(value, 0.0, 255.0))); };
    // Two slopes that meet at 24, where the contrast is 1: 12 gives 0.5 and 63 gives 2.
    const double contrast =
        colours.contrast <= 24 ? colours.contrast / 24.0 : 1 + (std::min(colours.contrast, 63) - 24) / 39.0;
    std::array<char, 256> light;
    // One table for all 256 levels saves the sum for each pixel. With contrast 24 and brightness
    // 38, level 100 becomes 100 + 10 * 3 = 130; results beyond 0 to 255 stop at the ends.
    for (size_t i = 0; i < light.size(); ++i)
        light[i] = clamped((double(i) - 126) * contrast + 126 + (colours.brightness - 28) * 3.0);
    const qsizetype width = size.width(), height = size.height() - size.height() / 15;
    for (char& pixel : std::span(planes.data(), size_t(width * height)))
        pixel = light[uchar(pixel)];

    // Blue and red differences are turned as a pair around 128, which is grey. Chroma 31 leaves
    // the hue, 63 turns it by 90 degrees; saturation 31 leaves the strength and 0 takes away all
    // colour.
    const double angle = (colours.chroma - 31) * M_PI / 64;
    const double saturation = colours.saturation / 31.0;
    const double straight = std::cos(angle) * saturation, across = std::sin(angle) * saturation;
    // The planes follow one another: brightness in full size, then blue and red with half the
    // width and half the height.
    char* blue = planes.data() + width * size.height();
    char* red = blue + width * size.height() / 4;
    for (qsizetype i = 0; i < width / 2 * (height / 2); ++i) {
        const double u = uchar(blue[i]) - 128, v = uchar(red[i]) - 128;
        blue[i] = clamped(128 + u * straight - v * across);
        red[i] = clamped(128 + u * across + v * straight);
    }
}

/// Makes parts of the picture black.
void cover(QByteArray& planes, QSize size, const std::vector<QRectF>& covers)
{
    const qsizetype width = size.width(), all = width * size.height();
    const auto fill = [&](qsizetype plane, qsizetype line, const QRect& part, char value) {
        for (int y = part.top(); y <= part.bottom(); ++y)
            std::fill_n(planes.data() + plane + y * line + part.left(), part.width(), value);
    };
    for (const QRectF& share : covers) {
        // Cut to the picture, since fill() writes without checking. A cover wholly outside becomes
        // empty and fills no row.
        const QRect part = QRectF(share.x() * size.width(), share.y() * size.height(),
                                  share.width() * size.width(), share.height() * size.height())
                               .toRect() &
                           QRect({}, size);
        const QRect half(part.topLeft() / 2, part.size() / 2);
        // Black is brightness 16 with both colour planes at a neutral 128.
        fill(0, width, part, 16);
        // Halving rounds and may reach one past the edge of the small planes, hence the second
        // cut.
        fill(all, width / 2, half & QRect({}, size / 2), char(128));
        fill(all + all / 4, width / 2, half & QRect({}, size / 2), char(128));
    }
}

} // namespace

bool Look::isPlain() const
{
    // A camera that merely passes its home while moving is not plain, but one that has come to
    // rest there is, and can share its scene's video again.
    const bool isAtHome = !motion.isEndless() && motion.at(Motion::Clock::now()) == View();
    return isAtHome && colours == Colours() && covers.empty() && name.isEmpty();
}

QString Caption::text(const QDateTime& moment) const
{
    return hasTime ? platformTime(moment) + u"   "_s + left : left;
}

LookPainter::LookPainter(QSize size) : size(size), planeMaker(size), image(size, QImage::Format_RGB32) {}

QByteArray LookPainter::paint(const Shown& shown)
{
    return paint(shown, QDateTime::currentDateTimeUtc());
}

QByteArray LookPainter::photograph(const Shown& shown, const QDateTime& taken)
{
    QByteArray file;
    QBuffer buffer(&file);
    // The planes are turned back into an image so that the file, too, has the colours and covers,
    // which exist only there.
    planeMaker.image(paint(shown, taken)).save(&buffer, "JPEG", 80);
    return file;
}

QByteArray LookPainter::paint(const Shown& shown, const QDateTime& moment)
{
    constexpr qint64 round = sceneSeconds * 1000;
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(size.width() / 640.0, size.height() / 360.0);
    painter.save();
    // The view goes by the present time, even for a photograph with an earlier moment. A caller
    // who wants a fixed view has to pass a motion that stands still.
    const QRectF part = shown.look.motion.at(Motion::Clock::now()).part();
    // The width serves for both directions, as a view's part keeps the picture's proportions.
    painter.scale(640 / part.width(), 640 / part.width());
    painter.translate(-part.topLeft());
    // The scene's phase, from 0 up to 1, comes from the time of day itself and not from the start
    // of the painter, so painters agree on it at the same moment.
    paintScene(painter, shown.scene, double(moment.toMSecsSinceEpoch() % round) / round);
    painter.restore();
    writeName(painter, shown.look);
    painter.resetTransform();
    const QString left = shown.caption.text(moment);
    // The strip is made again only when its text changes. The line break keeps the sides apart:
    // "ab" on the left alone differs from "a" left and "b" right.
    if (const QString text = left + u'\n' + shown.caption.right; text != written || strip.isNull()) {
        strip = captionStrip(SceneVideo::captionSize(size), left, shown.caption.right);
        written = text;
    }
    painter.drawImage(0, size.height() - strip.height(), strip);
    painter.end();

    QByteArray planes = planeMaker.planes(image);
    // Colours come before covers, or the black areas would be brightened and tinted as well.
    colour(planes, size, shown.look.colours);
    cover(planes, size, shown.look.covers);
    return planes;
}

} // namespace demo
