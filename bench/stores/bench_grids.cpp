// A photo and a relief of 10,000 x 10,000 pixels, compressed and without overviews, on a map of 1920 x 1080:
// they stand 2 s after opening, every later level in 0.5 s (the best of three), and no movement of the mouse
// waits over 20 ms.

#include <cstdio>

#include <gdal_frmts.h>
#include <gdal_priv.h>

#include <QApplication>
#include <QTemporaryDir>

#include "bench/map_times.h"
#include "mapengine/map/themes/dem_layer.h"
#include "mapengine/map/themes/raster_layer.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int side = 10000;

/// Hills in grey, or as heights.
bool makeFile(const QString& path, int bands, GDALDataType type)
{
    GDALRegister_GTiff();
    const char* const options[] = {"COMPRESS=DEFLATE", "TILED=YES", nullptr};
    GDALDataset* file = GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
        path.toUtf8().data(), side, side, bands, type, const_cast<char**>(options));
    std::vector<float> row(side);
    bool written = file;
    for (int y = 0; written && y < side; ++y) {
        for (int x = 0; x < side; ++x)
            row[size_t(x)] = float(int(120 + 60 * std::sin(x / 300.0) + 60 * std::cos(y / 200.0)));
        for (int band = 1; band <= bands; ++band)
            written =
                written && file->GetRasterBand(band)->RasterIO(GF_Write, 0, y, side, 1, row.data(), side, 1,
                                                               GDT_Float32, 0, 0, nullptr) == CE_None;
    }
    GDALClose(file);
    return written;
}

class Window : public MapWidget
{
public:
    bool open = false;

private:
    void OnLayerOpen(CGeoLayer&, const QString& error) override
    {
        open = true;
        if (!error.isEmpty())
            std::printf("%s\n", qPrintable(error));
    }
};

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication app(argc, argv);
    const QTemporaryDir folder;
    const QString photoFile = folder.filePath(u"photo.tif"_s), reliefFile = folder.filePath(u"relief.tif"_s);
    if (!makeFile(photoFile, 3, GDT_Byte) || !makeFile(reliefFile, 1, GDT_Float32))
        return 1;

    double opening = 0, level = 0, waited = 0;
    for (const bool photo : {true, false}) {
        Window window;
        window.resize(1920, 1080);
        window.show();
        window.SetLevelScale(1, 0.1);
        window.ShowLevel(1, {side / 2, -side / 2});
        const auto start = SteadyClock::now();
        std::unique_ptr<CGeoLayer> layer;
        if (photo)
            layer = std::make_unique<CRasterLayer>(window, u"photo"_s);
        else
            layer = std::make_unique<CGeoDemLayer>(window, u"relief"_s);
        window.GetGeoLayerList()->AddLayer(std::move(layer))->Open(photo ? photoFile : reliefFile, {});
        while (!window.open)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        drawingTime(window);
        opening = std::max(opening, milliseconds(SteadyClock::now() - start));
        for (const double scale : {0.1, 0.2, 0.28, 0.4, 0.7, 1.0, 3.0}) {
            window.SetLevelScale(1, scale);
            window.ShowLevel(1, {side / 2, -side / 2});
            const double time = std::min({drawingTime(window), drawingTime(window), drawingTime(window)});
            const double wait = longestWait(window);
            std::printf("%s, %.2f pixels for one of the file: %.0f ms, the mouse waits %.1f ms\n",
                        photo ? "photo" : "relief", scale, time, wait);
            level = std::max(level, time);
            waited = std::max(waited, wait);
        }
    }
    std::printf("opening %.0f ms (2000), slowest level %.0f ms (500), longest wait %.1f ms (20)\n", opening,
                level, waited);
    return opening <= 2000 && level <= 500 && waited <= 20 ? 0 : 1;
}
