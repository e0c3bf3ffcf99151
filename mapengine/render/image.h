#pragma once

#include <QImage>

#include "mapengine/render/export.h"
#include "support/geometry/rect.h"

class QPainter;

/// The smallest part of a premultiplied picture that holds everything drawn; empty when nothing is.
RENDER_EXPORT QRect DrawnPart(const QImage& picture);

/// A picture of 32-bit pixels for symbols, fills and map layouts. Copies share their pixels until one is
/// changed.
class RENDER_EXPORT RImage
{
public:
    RImage() = default;
    /// Any picture; its alpha counts when it has any.
    explicit RImage(const QImage& picture);

    /// All pixels transparent. With premultiplied set, GetRowPtr gives premultiplied pixels.
    void Create(int width, int height, bool premultiplied = false);

    /// Null when the file or the data cannot be read.
    static RImage FromPNG(const QString& path);
    static RImage FromGif(const QString& path);
    static RImage FromTiff(const QString& path);
    static RImage FromMemoryPNG(QByteArrayView data);
    /// A PNG file without alpha can be made the more transparent the lighter a pixel is.
    static RImage FromBitmapFile(const QString& path, bool whiteTransparent);
    /// A device-independent bitmap: a header of 40 bytes, then 32-bit pixels.
    static RImage FromBitmap(QByteArrayView packed);

    bool IsNull() const { return pixels.isNull(); }
    int GetWidth() const { return pixels.width(); }
    int GetHeight() const { return pixels.height(); }
    /// Row 0 is the top one; pixels are ARGB.
    QRgb* GetRowPtr(int row) { return reinterpret_cast<QRgb*>(pixels.scanLine(row)); }
    const QRgb* GetRowPtr(int row) const { return reinterpret_cast<const QRgb*>(pixels.constScanLine(row)); }
    QImage& GetImage() { return pixels; }
    const QImage& GetImage() const { return pixels; }

    /// Sets every byte.
    void clear(uint8_t value);
    /// Stores a straight colour in the form of the picture.
    void SetPixel(int row, int column, QRgb color);

    bool IsPremultiply() const { return pixels.format() == QImage::Format_ARGB32_Premultiplied; }
    void Premultiply();
    void Demultiply();

    /// Blends this picture onto another one, its top-left corner at (x, y) there.
    void BlendToDib(RImage& target, int x, int y) const;
    /// Draws the whole picture, or a part, stretched into a rectangle; alpha is the opacity, 0 to 255.
    void Draw(QPainter& painter, const RectL& target, int alpha) const;
    void Draw(QPainter& painter, const RectL& target, const RectL& source, int alpha) const;

    /// Set: drawing blends by the pixels' alpha. Not set: drawing replaces what was there.
    bool hasAlpha = false;

private:
    QImage pixels;
};
