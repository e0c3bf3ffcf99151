/*
 * Reads, changes and draws pictures of 32-bit pixels. The loaders end in the converting
 * constructor or in Create, so the rest can rely on straight or premultiplied ARGB. The format and
 * hasAlpha are separate matters: the format tells how colours are stored, hasAlpha whether Draw at
 * full opacity blends or replaces.
 */
#include "mapengine/render/image.h"

#include <QFile>
#include <QPainter>

#include "support/base/bytes.h"

using namespace Qt::StringLiterals;

namespace {

RImage load(const QString& path, const char* format)
{
    return RImage(QImage(path, format));
}

/// Opacity by the sum of the colours, 0 to 765: dark stays, light fades, white is gone.
uint8_t opacityOfSum(int sum)
{
    struct Point
    {
        int sum, opacity;
    };
    static constexpr Point curve[] = {{0, 255},   {150, 255}, {151, 254}, {156, 254}, {157, 255},
                                      {364, 255}, {365, 254}, {472, 240}, {564, 200}, {630, 150},
                                      {680, 100}, {724, 50},  {765, 0}};
    // A sum between two points is interpolated: 518 lies halfway from 472 to 564 and gives 220.
    // Sums above 765 must not come in, as the search would run past the table; three colours of
    // 255 just reach it.
    const Point* to = curve + 1;
    while (to->sum < sum)
        ++to;
    const Point* from = to - 1;
    return uint8_t(from->opacity + (to->opacity - from->opacity) * (sum - from->sum) / (to->sum - from->sum));
}

} // namespace

QRect DrawnPart(const QImage& picture)
{
    int left = picture.width(), right = -1, top = -1, bottom = -1;
    for (int y = 0; y < picture.height(); ++y) {
        const auto* row = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        const auto* end = row + picture.width();
        const auto isDrawn = [](QRgb pixel) { return pixel != 0; };
        const auto* first = std::find_if(row, end, isDrawn);
        if (first == end)
            continue;
        // Needs no limit, since the row is known to hold a drawn pixel. With pixels 3 to 7 drawn,
        // end stops at 8 and right becomes 7, as the corners of a QRect are inclusive.
        while (!isDrawn(end[-1]))
            --end;
        left = std::min(left, int(first - row));
        right = std::max(right, int(end - row) - 1);
        top = top < 0 ? y : top;
        bottom = y;
    }
    return top < 0 ? QRect() : QRect(QPoint(left, top), QPoint(right, bottom));
}

// The question about alpha goes to the picture as it came, because both formats converted to have
// an alpha channel.
RImage::RImage(const QImage& picture)
    : hasAlpha(picture.hasAlphaChannel()),
      pixels(picture.convertToFormat(picture.format() == QImage::Format_ARGB32_Premultiplied
                                         ? QImage::Format_ARGB32_Premultiplied
                                         : QImage::Format_ARGB32))
{
}

void RImage::Create(int width, int height, bool premultiplied)
{
    pixels =
        QImage(width, height, premultiplied ? QImage::Format_ARGB32_Premultiplied : QImage::Format_ARGB32);
    pixels.fill(0);
}

RImage RImage::FromPNG(const QString& path)
{
    return load(path, "png");
}

RImage RImage::FromGif(const QString& path)
{
    return load(path, "gif");
}

RImage RImage::FromTiff(const QString& path)
{
    return load(path, "tiff");
}

RImage RImage::FromMemoryPNG(QByteArrayView data)
{
    return RImage(QImage::fromData(data, "png"));
}

RImage RImage::FromBitmapFile(const QString& path, bool whiteTransparent)
{
    // A picture with alpha of its own is left as it is. Others come from load with straight
    // colours, so the alpha can be set without touching them.
    RImage image = load(path, "png");
    if (image.IsNull() || image.hasAlpha || !whiteTransparent)
        return image;
    image.hasAlpha = true;
    for (int y = 0; y < image.GetHeight(); ++y) {
        QRgb* row = image.GetRowPtr(y);
        for (int x = 0; x < image.GetWidth(); ++x) {
            const QRgb color = row[x];
            row[x] = (color & 0xffffff) | opacityOfSum(qRed(color) + qGreen(color) + qBlue(color)) << 24;
        }
    }
    return image;
}

RImage RImage::FromBitmap(QByteArrayView packed)
{
    ByteReader reader(packed);
    reader.skip(4); // the header's own size
    const auto width = reader.read<int32_t>();
    const auto height = reader.read<int32_t>();
    reader.skip(2);
    const auto bitsPerPixel = reader.read<uint16_t>();
    reader.skip(24);
    // Dividing avoids an overflow of width times height, and the test for width before it keeps
    // the divisor above 0. For 100 by 50 pixels, 20000 bytes pass, while 19999 give 49 rows, too
    // few.
    if (!reader.ok() || bitsPerPixel != 32 || width <= 0 || height <= 0 ||
        reader.remaining() / 4 / width < height)
        return {};
    RImage image;
    image.Create(width, height);
    for (int y = height - 1; y >= 0; --y) // the bottom row comes first
        std::memcpy(image.GetRowPtr(y), reader.take(width * qsizetype(4)).data(), size_t(width) * 4);
    return image;
}

void RImage::clear(uint8_t value)
{
    if (!IsNull())
        std::memset(pixels.bits(), value, size_t(pixels.sizeInBytes()));
}

void RImage::SetPixel(int row, int column, QRgb color)
{
    GetRowPtr(row)[column] = IsPremultiply() ? qPremultiply(color) : color;
}

void RImage::Premultiply()
{
    pixels.convertTo(QImage::Format_ARGB32_Premultiplied);
}

void RImage::Demultiply()
{
    pixels.convertTo(QImage::Format_ARGB32);
}

void RImage::BlendToDib(RImage& target, int x, int y) const
{
    // The painter is a temporary and ends with the statement, so the target can be used right
    // away.
    QPainter(&target.pixels).drawImage(x, y, pixels);
}

void RImage::Draw(QPainter& painter, const RectL& target, int alpha) const
{
    Draw(painter, target, {0, 0, GetWidth(), GetHeight()}, alpha);
}

void RImage::Draw(QPainter& painter, const RectL& target, const RectL& source, int alpha) const
{
    painter.save();
    painter.setOpacity(painter.opacity() * alpha / 255);
    // Replacing is right only at full opacity; with less, the picture has to mix with what is
    // there.
    if (!hasAlpha && alpha == 255)
        painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(QRect(target.left, target.top, target.Width(), target.Height()), pixels,
                      QRect(source.left, source.top, source.Width(), source.Height()));
    painter.restore();
}
