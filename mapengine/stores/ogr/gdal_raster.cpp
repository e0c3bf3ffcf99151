#include "mapengine/stores/ogr/gdal_raster.h"

#include <cmath>
#include <mutex>

#include <gdal_priv.h>

#include "mapengine/stores/ogr/gdal.h"

using namespace Qt::StringLiterals;

namespace {

/// Sums up the samples of a square.
struct ColorSum
{
    using Sample = QRgb;
    static constexpr QRgb nothing = 0;

    std::array<quint32, 4> channels{};
    quint32 count = 0;

    void add(QRgb color)
    {
        channels[0] += quint32(qBlue(color));
        channels[1] += quint32(qGreen(color));
        channels[2] += quint32(qRed(color));
        channels[3] += quint32(qAlpha(color));
        ++count;
    }
    QRgb mean() const
    {
        const auto of = [this](int i) { return int((channels[size_t(i)] + count / 2) / count); };
        return count == 0 ? nothing : qRgba(of(2), of(1), of(0), of(3));
    }
};

struct HeightSum
{
    using Sample = float;
    static constexpr float nothing = std::numeric_limits<float>::quiet_NaN();

    double sum = 0;
    int count = 0;

    void add(float height)
    {
        if (!std::isnan(height)) {
            sum += double(height);
            ++count;
        }
    }
    float mean() const { return count == 0 ? nothing : float(sum / count); }
};

/// A part of samples that are at hand, in larger steps.
template <typename Sum>
GridPart<typename Sum::Sample> reduce(const GridPart<typename Sum::Sample>& whole, const QRect& part,
                                      int factor)
{
    const int step = whole.step * factor;
    GridPart<typename Sum::Sample> reduced;
    const int left = (part.left() - whole.origin.x()) / step, top = (part.top() - whole.origin.y()) / step;
    const int right = (part.right() - whole.origin.x()) / step,
              bottom = (part.bottom() - whole.origin.y()) / step;
    reduced.origin = whole.origin + QPoint(left, top) * step;
    reduced.step = step;
    reduced.width = right - left + 1;
    reduced.height = bottom - top + 1;
    reduced.error = whole.error;
    reduced.samples.reserve(size_t(reduced.width) * size_t(reduced.height));
    for (int y = top; y <= bottom; ++y) {
        for (int x = left; x <= right; ++x) {
            Sum sum;
            for (int row = y * factor; row < std::min((y + 1) * factor, whole.height); ++row) {
                for (int column = x * factor; column < std::min((x + 1) * factor, whole.width); ++column)
                    sum.add(whole.samples[size_t(row) * size_t(whole.width) + size_t(column)]);
            }
            reduced.samples.push_back(sum.mean());
        }
    }
    return reduced;
}

class GdalRaster : public CRasterDataProvider
{
public:
    explicit GdalRaster(GDALDataset* opened) : file(opened)
    {
        if (file->GetRasterCount() == 0)
            throw StoreError{u"no picture and no heights"_s};
        double values[6];
        if (file->GetGeoTransform(values) == CE_None)
            std::copy(values, values + 6, transform.values.begin());
        system = SystemOf(file->GetSpatialRef());
        readKind();
    }

    QSize GetSize() const override { return {file->GetRasterXSize(), file->GetRasterYSize()}; }
    QString GetSpatialRef() const override { return system; }
    bool SetSpatialRef(const QString& definition) override
    {
        const std::lock_guard lock(mutex);
        OGRSpatialReference reference;
        if (!definition.isEmpty() && !ReadSystem(definition, reference))
            return false;
        if (file->SetSpatialRef(definition.isEmpty() ? nullptr : &reference) != CE_None)
            return false;
        system = definition.isEmpty() ? QString() : SystemOf(&reference);
        return true;
    }

    GridPart<QRgb> ReadColors(const QRect& part, int step) override
    {
        return read<ColorSum>(part, step, colors);
    }
    GridPart<float> ReadHeights(const QRect& part, int step) override
    {
        return read<HeightSum>(part, step, heights);
    }

    bool WriteRow(int band, int row, QByteArrayView samples) override
    {
        const std::lock_guard lock(mutex);
        GDALRasterBand* target = file->GetRasterBand(band);
        const int width = GetSize().width();
        return target && samples.size() == width * GDALGetDataTypeSizeBytes(target->GetRasterDataType()) &&
               target->RasterIO(GF_Write, 0, row, width, 1, const_cast<char*>(samples.data()), width, 1,
                                target->GetRasterDataType(), 0, 0, nullptr) == CE_None;
    }
    bool SetNoDataValue(int band, double value) override
    {
        const std::lock_guard lock(mutex);
        GDALRasterBand* target = file->GetRasterBand(band);
        return target && target->SetNoDataValue(value) == CE_None;
    }
    bool Flush() override
    {
        const std::lock_guard lock(mutex);
        CPLErrorReset();
        file->FlushCache();
        return CPLGetLastErrorType() < CE_Failure;
    }

private:
    enum class Kind
    {
        None, ///< no colours
        Palette,
        Gray,
        Rgb,
        Rgba
    };

    void readKind()
    {
        const int bands = file->GetRasterCount();
        GDALRasterBand* first = file->GetRasterBand(1);
        if (bands == 4 && file->GetRasterBand(4)->GetColorInterpretation() == GCI_AlphaBand)
            kind = Kind::Rgba;
        else if (bands == 3)
            kind = Kind::Rgb;
        else if (first->GetColorInterpretation() == GCI_PaletteIndex)
            kind = Kind::Palette;
        else if (first->GetColorInterpretation() == GCI_GrayIndex)
            kind = Kind::Gray;
        palette.fill(0xff000000);
        const GDALColorTable* table = kind == Kind::Palette ? first->GetColorTable() : nullptr;
        if (kind == Kind::Palette && !table)
            throw StoreError{u"colours without their table"_s};
        for (int i = 0; table && i < std::min(table->GetColorEntryCount(), 256); ++i) {
            const GDALColorEntry& entry = *table->GetColorEntry(i);
            if (table->GetPaletteInterpretation() == GPI_RGB)
                palette[size_t(i)] = qPremultiply(qRgba(entry.c1, entry.c2, entry.c3, entry.c4));
            else if (table->GetPaletteInterpretation() == GPI_CMYK)
                palette[size_t(i)] =
                    qRgb(std::max(255 - entry.c1 - entry.c4, 0), std::max(255 - entry.c2 - entry.c4, 0),
                         std::max(255 - entry.c3 - entry.c4, 0));
        }

        // Of several bands the one before the last has the heights.
        heightBand = std::max(bands - 1, 1);
        int has = 0;
        const double value = file->GetRasterBand(heightBand)->GetNoDataValue(&has);
        if (has)
            noHeight = float(value);
    }

    /// Some whole rows, or none when they can't be read. From an overview of the file, if it has one.
    bool readRows(const QRect& part, const QSize& size, std::vector<QRgb>& row)
    {
        static constexpr int bandsOf[] = {0, 1, 1, 3, 4};
        const int bands = bandsOf[int(kind)];
        const size_t count = size_t(size.width()) * size_t(size.height());
        std::vector<uchar> bytes(count * size_t(bands));
        GDALRasterIOExtraArg how;
        INIT_RASTERIO_EXTRA_ARG(how);
        how.eResampleAlg = kind == Kind::Palette ? GRIORA_NearestNeighbour : GRIORA_Average;
        if (bands == 0 || file->RasterIO(GF_Read, part.x(), part.y(), part.width(), part.height(),
                                         bytes.data(), size.width(), size.height(), GDT_Byte, bands, nullptr,
                                         bands, GSpacing(bands) * size.width(), 1, &how) != CE_None)
            return false;
        row.resize(count);
        const uchar* byte = bytes.data();
        for (QRgb& color : row) {
            switch (kind) {
            case Kind::Palette:
                color = palette[byte[0]];
                break;
            case Kind::Gray:
                color = qRgb(byte[0], byte[0], byte[0]);
                break;
            case Kind::Rgba:
                color = qPremultiply(qRgba(byte[0], byte[1], byte[2], byte[3]));
                break;
            default:
                color = qRgb(byte[0], byte[1], byte[2]);
            }
            byte += bands;
        }
        return true;
    }

    bool readRows(const QRect& part, const QSize& size, std::vector<float>& row)
    {
        row.resize(size_t(size.width()) * size_t(size.height()));
        GDALRasterIOExtraArg how;
        INIT_RASTERIO_EXTRA_ARG(how);
        how.eResampleAlg = GRIORA_Average;
        if (file->GetRasterBand(heightBand)
                ->RasterIO(GF_Read, part.x(), part.y(), part.width(), part.height(), row.data(), size.width(),
                           size.height(), GDT_Float32, 0, 0, &how) != CE_None)
            return false;
        for (float& height : row) {
            constexpr float lowest = -9999, highest = 32767; // neither is a height
            if (!(height > lowest && height < highest) || height == noHeight)
                height = HeightSum::nothing;
        }
        return true;
    }

    template <typename Sum>
    GridPart<typename Sum::Sample> read(QRect part, int step,
                                        std::optional<GridPart<typename Sum::Sample>>& kept)
    {
        const std::lock_guard lock(mutex);
        const QRect all({0, 0}, GetSize());
        part &= all;
        step = std::max(step, 1);
        if (part.isEmpty())
            return {};
        // What is often shown as a whole is read as a whole once, and kept smaller.
        constexpr double most = 8e6;
        const int keptStep = int(std::ceil(std::sqrt(double(all.width()) * all.height() / most)));
        if (step < keptStep)
            return readFile<Sum>(part, step);
        if (!kept)
            kept = readFile<Sum>(all, keptStep);
        return reduce<Sum>(*kept, part, step / keptStep);
    }

    template <typename Sum>
    GridPart<typename Sum::Sample> readFile(const QRect& part, int step)
    {
        using Sample = typename Sum::Sample;
        const int left = part.left() / step, right = part.right() / step;
        const int top = part.top() / step, bottom = part.bottom() / step;
        GridPart<Sample> result{QPoint(left, top) * step, step, right - left + 1, bottom - top + 1, {}, {}};
        result.samples.assign(size_t(result.width) * size_t(result.height), Sum::nothing);
        const int endX = std::min((right + 1) * step, GetSize().width());
        const bool smaller = step > 1 && file->GetRasterBand(1)->GetOverviewCount() > 0;
        const int rows = std::max(512 / step, 1); // enough for several threads to unpack them
        for (int row = 0; row < result.height && !abandoned; row += rows) {
            const int y = result.origin.y() + row * step;
            const int endRow = std::min(row + rows, result.height);
            const QRect strip(QPoint(result.origin.x(), y),
                              QPoint(endX, std::min(result.origin.y() + endRow * step, GetSize().height())) -
                                  QPoint(1, 1));
            GridPart<Sample> pixels{strip.topLeft(), 1, strip.width(), strip.height(), {}, {}};
            if (smaller) {
                pixels.step = step;
                pixels.width = result.width;
                pixels.height = endRow - row;
            }
            CPLErrorReset();
            if (!readRows(strip, {pixels.width, pixels.height}, pixels.samples)) {
                result.error = QString::fromUtf8(CPLGetLastErrorMsg());
                if (result.error.isEmpty())
                    result.error = u"it has no colours"_s;
                continue;
            }
            if (pixels.step != step)
                pixels = reduce<Sum>(pixels, strip, step);
            std::ranges::copy(pixels.samples, result.samples.begin() + qsizetype(row) * result.width);
        }
        return result;
    }

    struct Close
    {
        void operator()(GDALDataset* dataset) const { GDALClose(dataset); }
    };

    std::mutex mutex; ///< GDAL's files know one thread at a time
    std::unique_ptr<GDALDataset, Close> file;
    QString system;
    Kind kind = Kind::None;
    std::array<QRgb, 256> palette;
    int heightBand = 1;
    float noHeight = HeightSum::nothing;
    std::optional<GridPart<QRgb>> colors; ///< all of it, smaller
    std::optional<GridPart<float>> heights;
};

} // namespace

std::shared_ptr<CRasterDataProvider> OpenGdalRaster(const QString& path)
{
    PrepareGdal();
    CPLErrorReset();
    const char* const options[] = {"NUM_THREADS=ALL_CPUS", nullptr};
    auto* file = GDALDataset::Open(path.toUtf8().data(), GDAL_OF_RASTER, nullptr, options);
    if (!file)
        FailInGdal(path + u" cannot be opened"_s);
    return std::make_shared<GdalRaster>(file);
}

std::shared_ptr<CRasterDataProvider> CreateGdalRaster(const QString& path, const QSize& size, int bands,
                                                      CRasterDataProvider::Type type)
{
    PrepareGdal();
    constexpr GDALDataType types[] = {GDT_Byte, GDT_Int16, GDT_Float32};
    CPLErrorReset();
    GDALDriver* driver = GetGDALDriverManager()->GetDriverByName("GTiff");
    auto* file = driver ? driver->Create(path.toUtf8().data(), size.width(), size.height(), bands,
                                         types[int(type)], nullptr)
                        : nullptr;
    if (!file)
        FailInGdal(path + u" cannot be made"_s);
    return std::make_shared<GdalRaster>(file);
}
