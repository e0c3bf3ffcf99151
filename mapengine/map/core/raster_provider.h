#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <vector>

#include <QPointF>
#include <QRect>
#include <QRgb>
#include <QString>

#include "mapengine/map/export.h"
#include "support/geometry/rect.h"

/// Where the pixels of a grid lie: x = [0] + column [1] + row [2], y = [3] + column [4] + row [5].
struct MAP_EXPORT GeoTransform
{
    std::array<double, 6> values{0, 1, 0, 0, 0, -1};

    PointD PixelToDs(const QPointF& pixel) const;
    /// Not finite when all pixels lie in a row.
    QPointF DsToPixel(const PointD& place) const;

    bool operator==(const GeoTransform&) const = default;
};

/// Samples of a part of a grid, row after row. Each is the mean of a square of pixels.
template <typename Sample>
struct GridPart
{
    QPoint origin; ///< the first pixel
    int step = 1;  ///< side of a square, in pixels
    int width = 0;
    int height = 0;
    std::vector<Sample> samples;
    QString error; ///< why some are missing
};

/// A grid in a file: a picture, or heights. Any thread may read it; only one at a time does.
class MAP_EXPORT CRasterDataProvider
{
public:
    enum class Type
    {
        Byte,
        Int16,
        Float32
    };

    /// Null, and error says why.
    static std::shared_ptr<CRasterDataProvider> Open(const QString& path, QString& error);
    /// A new GeoTIFF.
    static std::shared_ptr<CRasterDataProvider> Create(const QString& path, const QSize& size, int bands,
                                                       Type type, QString& error);

    CRasterDataProvider() = default;
    CRasterDataProvider(const CRasterDataProvider&) = delete;
    CRasterDataProvider& operator=(const CRasterDataProvider&) = delete;
    virtual ~CRasterDataProvider() = default;

    virtual QSize GetSize() const = 0;
    /// The box around all of it.
    RectB GetBound() const;
    const GeoTransform& GetGeoTransform() const { return transform; }
    /// The file keeps its own.
    void SetGeoTransform(const GeoTransform& changed) { transform = changed; }
    /// The definition of its coordinate system; empty when it has none.
    virtual QString GetSpatialRef() const = 0;
    virtual bool SetSpatialRef(const QString& definition) = 0;

    // Reading. The steps of the result may be shorter than wanted. What cannot be read is transparent, or no
    // height. It ends soon, with anything, when the result has become unwanted.

    /// Premultiplied colours.
    virtual GridPart<QRgb> ReadColors(const QRect& part, int step, const std::atomic<bool>& unwanted) = 0;
    /// NaN where there is none.
    virtual GridPart<float> ReadHeights(const QRect& part, int step, const std::atomic<bool>& unwanted) = 0;
    /// Whether a number can be a height in this grid, and not a gap.
    virtual bool IsValidValue(float height) const = 0;

    // Writing. Bands and rows count from 1 and from 0.

    /// A whole row of one band, in the file's type.
    virtual bool WriteRow(int band, int row, QByteArrayView samples) = 0;
    virtual bool SetNoDataValue(int band, double value) = 0;
    virtual bool Flush() = 0;

protected:
    GeoTransform transform;
};
