#include "mapengine/stores/ogr/gdal_raster.h"

#include <bit>
#include <cmath>
#include <limits>
#include <mutex>

#include <gdal_priv.h>

#include "mapengine/stores/ogr/gdal.h"
#include "mapengine/stores/ogr/systems.h"
#include "support/base/long_wait.h"
#include "support/base/parallel.h"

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

/// Gives the means of squares of a picture, of which at(index) tells the samples. Squares are counted in
/// columns and rows; those at its end may be incomplete.
template <typename Sum, typename At>
void sumUp(const QSize& picture, int side, const QRect& squares, At at, typename Sum::Sample* means,
           int meansInRow)
{
    forEachInParallel(squares.height(), [&](int line) {
        typename Sum::Sample* mean = means + size_t(line) * size_t(meansInRow);
        const int top = (squares.y() + line) * side, bottom = std::min(top + side, picture.height());
        for (int x = squares.left(); x <= squares.right(); ++x) {
            const int left = x * side, right = std::min(left + side, picture.width());
            Sum sum;
            for (int row = top; row < bottom; ++row) {
                for (int column = left; column < right; ++column)
                    sum.add(at(size_t(row) * size_t(picture.width()) + size_t(column)));
            }
            *mean++ = sum.mean();
        }
    });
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
        checkSize();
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

    GridPart<QRgb> ReadColors(const QRect& part, int step, const std::atomic<bool>& unwanted) override
    {
        return tryToRead<ColorSum>(part, step, colors, unwanted);
    }
    GridPart<float> ReadHeights(const QRect& part, int step, const std::atomic<bool>& unwanted) override
    {
        return tryToRead<HeightSum>(part, step, heights, unwanted);
    }
    bool IsValidValue(float height) const override
    {
        constexpr float lowest = -9999, highest = 32767; // neither is a height
        return height > lowest && height < highest && height != noHeight;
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

    /// Any size can be written into a small file.
    void checkSize()
    {
        constexpr int longest = 1'000'000'000;
        constexpr double mostAtOnce = 1 << 29; // bytes
        if (std::max(file->GetRasterXSize(), file->GetRasterYSize()) > longest)
            throw StoreError{u"too large"_s};
        for (int i = 1; i <= file->GetRasterCount(); ++i) {
            GDALRasterBand* band = file->GetRasterBand(i);
            int width = 0, height = 0;
            band->GetBlockSize(&width, &height);
            if (double(width) * height * GDALGetDataTypeSizeBytes(band->GetRasterDataType()) > mostAtOnce)
                throw StoreError{u"too large"_s};
            double smallest = band->GetXSize();
            for (int k = 0; k < band->GetOverviewCount(); ++k) {
                if (GDALRasterBand* overview = band->GetOverview(k))
                    smallest = std::clamp(double(overview->GetXSize()), 1.0, smallest);
            }
            longestSquare = std::min(longestSquare, longestRead * (band->GetXSize() / smallest));
        }
    }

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

        // Cameras fill 10 to 16 bits of two bytes; of those the highest eight are shown.
        double range[2] = {0, 255};
        if (kind != Kind::Palette && first->GetRasterDataType() == GDT_UInt16 &&
            keptStep() <= longestSquare && first->ComputeRasterMinMax(true, range) == CE_None)
            spareBits = std::max(int(std::bit_width(unsigned(range[1]))) - 8, 0);

        // Of several bands the one before the last has the heights.
        heightBand = std::max(bands - 1, 1);
        int has = 0;
        const double value = file->GetRasterBand(heightBand)->GetNoDataValue(&has);
        if (has)
            noHeight = float(value);
    }

    // Reading a part of the file in a size, which is smaller only where the file has an overview of it. False
    // when that fails; else sampleAt tells what is there.

    static GDALRasterIOExtraArg wayToRead(GDALRIOResampleAlg resampling, const std::atomic<bool>& unwanted)
    {
        GDALRasterIOExtraArg way;
        INIT_RASTERIO_EXTRA_ARG(way);
        way.eResampleAlg = resampling;
        way.pProgressData = const_cast<std::atomic<bool>*>(&unwanted);
        way.pfnProgress = [](double, const char*, void* stop) {
            return int(!*static_cast<const std::atomic<bool>*>(stop));
        };
        return way;
    }

    bool readPixels(ColorSum, const QRect& part, const QSize& size, const std::atomic<bool>& unwanted)
    {
        const size_t count = size_t(size.width()) * size_t(size.height()) * size_t(bands());
        GDALRasterIOExtraArg way =
            wayToRead(kind == Kind::Palette ? GRIORA_NearestNeighbour : GRIORA_Average, unwanted);
        const auto readAs = [&](GDALDataType type, auto& samples) {
            constexpr GSpacing bytesEach = sizeof(samples[0]);
            samples.resize(count);
            return file->RasterIO(GF_Read, part.x(), part.y(), part.width(), part.height(), samples.data(),
                                  size.width(), size.height(), type, bands(), nullptr, bands() * bytesEach,
                                  bands() * bytesEach * size.width(), bytesEach, &way) == CE_None;
        };
        if (kind == Kind::None)
            return false;
        if (spareBits == 0)
            return readAs(GDT_Byte, bytes);
        std::vector<quint16> wide;
        const bool known = readAs(GDT_UInt16, wide);
        bytes.resize(count);
        std::ranges::transform(wide, bytes.begin(),
                               [this](quint16 sample) { return uchar(std::min(sample >> spareBits, 255)); });
        return known;
    }
    QRgb sampleAt(ColorSum, size_t index) const
    {
        const uchar* byte = &bytes[index * size_t(bands())];
        switch (kind) {
        case Kind::Palette:
            return palette[byte[0]];
        case Kind::Gray:
            return qRgb(byte[0], byte[0], byte[0]);
        case Kind::Rgba:
            return qPremultiply(qRgba(byte[0], byte[1], byte[2], byte[3]));
        default:
            return qRgb(byte[0], byte[1], byte[2]);
        }
    }
    int bands() const { return kind == Kind::Rgba ? 4 : kind == Kind::Rgb ? 3 : 1; }

    bool readPixels(HeightSum, const QRect& part, const QSize& size, const std::atomic<bool>& unwanted)
    {
        floats.resize(size_t(size.width()) * size_t(size.height()));
        GDALRasterIOExtraArg way = wayToRead(GRIORA_Average, unwanted);
        return file->GetRasterBand(heightBand)
                   ->RasterIO(GF_Read, part.x(), part.y(), part.width(), part.height(), floats.data(),
                              size.width(), size.height(), GDT_Float32, 0, 0, &way) == CE_None;
    }
    float sampleAt(HeightSum, size_t index) const
    {
        return IsValidValue(floats[index]) ? floats[index] : HeightSum::nothing;
    }

    /// The side of the squares that are kept of the whole file.
    int keptStep() const
    {
        constexpr double most = 8e6;
        return int(std::ceil(std::sqrt(double(GetSize().width()) * GetSize().height() / most)));
    }

    /// Squares of the file, as far as they have been read.
    template <typename Sample>
    struct Squares : GridPart<Sample>
    {
        int rowsRead = 0;
    };

    template <typename Sum>
    static GridPart<typename Sum::Sample> nothing(const QString& why)
    {
        GridPart<typename Sum::Sample> part;
        part.error = why;
        return part;
    }

    template <typename Sum, typename... Arguments>
    GridPart<typename Sum::Sample> tryToRead(Arguments&&... arguments)
    {
        try {
            return read<Sum>(arguments...);
        } catch (const std::bad_alloc&) {
            return nothing<Sum>(u"not enough memory"_s);
        }
    }

    template <typename Sum>
    GridPart<typename Sum::Sample> read(QRect part, int step,
                                        std::optional<Squares<typename Sum::Sample>>& kept,
                                        const std::atomic<bool>& unwanted)
    {
        const QRect all({0, 0}, GetSize());
        part &= all;
        step = std::max(step, 1);
        // A drive may be slow, or not answer at all: who waits behind another reader leaves when unwanted.
        const LongWait wait;
        std::unique_lock lock(mutex, std::defer_lock);
        while (!unwanted && !lock.try_lock_for(std::chrono::milliseconds(20))) {
        }
        if (part.isEmpty() || unwanted)
            return {};
        // What is often shown as a whole is read as a whole once, and kept smaller.
        const int keptStep = this->keptStep();
        if (std::min(step, keptStep) > longestSquare)
            return nothing<Sum>(u"too large to be shown at this scale"_s);
        if (step < keptStep) {
            auto squares = squaresOf<Sum>(part, step);
            readFile<Sum>(squares, unwanted);
            return squares;
        }
        if (!kept)
            kept = squaresOf<Sum>(all, keptStep);
        readFile<Sum>(*kept, unwanted);
        if (unwanted)
            return {};
        const int side = step / keptStep;
        auto squares = squaresOf<Sum>(part, side * keptStep);
        squares.error = kept->error;
        const QRect wanted(squares.origin / squares.step, QSize(squares.width, squares.height));
        sumUp<Sum>(
            {kept->width, kept->height}, side, wanted, [&kept](size_t index) { return kept->samples[index]; },
            squares.samples.data(), squares.width);
        return squares;
    }

    /// Of squares at the end of the file, those count of which at least half is there.
    template <typename Sum>
    Squares<typename Sum::Sample> squaresOf(const QRect& part, int step) const
    {
        const auto squareAt = [step](int pixel, int size) {
            return std::min(pixel / step, std::max((size + step / 2) / step, 1) - 1);
        };
        const QSize all = GetSize();
        const int left = squareAt(part.left(), all.width()), right = squareAt(part.right(), all.width());
        const int top = squareAt(part.top(), all.height()), bottom = squareAt(part.bottom(), all.height());
        Squares<typename Sum::Sample> squares;
        squares.origin = QPoint(left, top) * step;
        squares.step = step;
        squares.width = right - left + 1;
        squares.height = bottom - top + 1;
        squares.samples.assign(size_t(squares.width) * size_t(squares.height), Sum::nothing);
        return squares;
    }

    /// Reads on where the last reader stopped.
    template <typename Sum>
    void readFile(Squares<typename Sum::Sample>& squares, const std::atomic<bool>& unwanted)
    {
        // Enough at a time for several threads to unpack, and never more than fits into memory.
        const int rows = std::max(longestRead / squares.step, 1), columns = std::max(65536 / squares.step, 1);
        while (squares.rowsRead < squares.height && !unwanted) {
            const int row = squares.rowsRead;
            for (int column = 0; column < squares.width; column += columns)
                readBlock<Sum>(squares,
                               {column, row, std::min(columns, squares.width - column),
                                std::min(rows, squares.height - row)},
                               unwanted);
            if (!unwanted)
                squares.rowsRead += rows;
        }
        bytes = {};
        floats = {};
    }

    template <typename Sum>
    void readBlock(Squares<typename Sum::Sample>& squares, const QRect& block,
                   const std::atomic<bool>& unwanted)
    {
        if (unwanted)
            return;
        const int step = squares.step;
        const QRect part =
            QRect(squares.origin + block.topLeft() * step, block.size() * step) & QRect({0, 0}, GetSize());
        const bool smaller = step > 1 && file->GetRasterBand(1)->GetOverviewCount() > 0;
        const QSize size = smaller ? block.size() : part.size();
        CPLErrorReset();
        if (!readPixels(Sum(), part, size, unwanted)) {
            if (unwanted)
                return;
            // Somewhere the file is damaged: the rest of the block is shown.
            constexpr int smallest = 256;
            const QSize half(block.width() / 2, block.height() / 2);
            if (part.width() > smallest && half.width() > 0) {
                readBlock<Sum>(squares, block.adjusted(0, 0, -half.width(), 0), unwanted);
                return readBlock<Sum>(squares, block.adjusted(block.width() - half.width(), 0, 0, 0),
                                      unwanted);
            }
            if (part.height() > smallest && half.height() > 0) {
                readBlock<Sum>(squares, block.adjusted(0, 0, 0, -half.height()), unwanted);
                return readBlock<Sum>(squares, block.adjusted(0, block.height() - half.height(), 0, 0),
                                      unwanted);
            }
            squares.error = QString::fromUtf8(CPLGetLastErrorMsg());
            if (squares.error.isEmpty())
                squares.error = u"it has no colours"_s;
            return;
        }
        sumUp<Sum>(
            size, smaller ? 1 : step, {{0, 0}, block.size()},
            [this](size_t index) { return sampleAt(Sum(), index); },
            &squares.samples[size_t(block.y()) * size_t(squares.width) + size_t(block.x())], squares.width);
    }

    struct Close
    {
        void operator()(GDALDataset* dataset) const { GDALClose(dataset); }
    };

    /// Pixels of a square's side that are read to sum it up.
    static constexpr int longestRead = 512;

    std::timed_mutex mutex; ///< GDAL's files know one thread at a time
    std::unique_ptr<GDALDataset, Close> file;
    QString system;
    Kind kind = Kind::None;
    /// The longest side, in pixels, of squares that can be summed up: more where the file has smaller
    /// pictures of itself.
    double longestSquare = std::numeric_limits<double>::infinity();
    int spareBits = 0; ///< the lowest ones of each sample of a colour
    std::array<QRgb, 256> palette;
    int heightBand = 1;
    float noHeight = HeightSum::nothing;
    // What is being read.
    std::vector<uchar> bytes;
    std::vector<float> floats;
    std::optional<Squares<QRgb>> colors; ///< all of it, smaller
    std::optional<Squares<float>> heights;
};

} // namespace

std::shared_ptr<CRasterDataProvider> OpenGdalRaster(const QString& path)
{
    auto* file = OpenInGdal(path, GDAL_OF_RASTER, "NUM_THREADS=ALL_CPUS");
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
