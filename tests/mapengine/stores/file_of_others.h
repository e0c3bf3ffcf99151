#pragma once

#include <QTest>

#include <ogrsf_frmts.h>

#include "support/geometry/point.h"

/// A shapefile of points, or a MapInfo file for ".tab", as another program makes it.
class FileOfOthers
{
public:
    /// The system is an EPSG code. Columns have their widths in dBASE tables.
    FileOfOthers(const QString& path, int system, const std::vector<OGRFieldDefn*>& columns = {})
    {
        const bool isMapInfo = path.endsWith(QStringLiteral(".tab"));
        GDALDriver* driver =
            GetGDALDriverManager()->GetDriverByName(isMapInfo ? "MapInfo File" : "ESRI Shapefile");
        file.reset(driver->Create(path.toUtf8().data(), 0, 0, 0, GDT_Unknown, nullptr));
        OGRSpatialReference reference;
        QCOMPARE(reference.importFromEPSG(system), OGRERR_NONE);
        reference.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
        const char* const options[] = {"ENCODING=CP936", nullptr};
        layer = file->CreateLayer("points", &reference, wkbPoint, const_cast<char**>(options));
        for (OGRFieldDefn* column : columns)
            QCOMPARE(layer->CreateField(column), OGRERR_NONE);
    }

    void Add(const PointD& place, const std::vector<double>& numbers = {}, const char* style = nullptr)
    {
        const OGRFeatureUniquePtr row(OGRFeature::CreateFeature(layer->GetLayerDefn()));
        const OGRPoint point(place.x, place.y);
        row->SetGeometry(&point);
        for (size_t i = 0; i < numbers.size(); ++i)
            row->SetField(int(i), numbers[i]);
        row->SetStyleString(style);
        QCOMPARE(layer->CreateFeature(row.get()), OGRERR_NONE);
    }

    /// Longitude and latitude of a file's first point, as another program shows it.
    static PointD PlaceIn(const QString& path)
    {
        const GDALDatasetUniquePtr file(GDALDataset::Open(path.toUtf8().data(), GDAL_OF_VECTOR));
        const OGRFeatureUniquePtr row(file->GetLayer(0)->GetNextFeature());
        OGRSpatialReference earth;
        earth.importFromEPSG(4326);
        earth.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
        OGRPoint point = *row->GetGeometryRef()->toPoint();
        return point.transformTo(&earth) == OGRERR_NONE ? PointD(point.getX(), point.getY()) : PointD();
    }

private:
    GDALDatasetUniquePtr file; ///< written when it ends
    OGRLayer* layer = nullptr;
};
