#pragma once

#include "mapengine/map/core/feature.h"
#include "mapengine/map/core/feild_list.h"

class OGRFeature;
class OGRFieldDefn;

// What a row of GDAL's holds, as maps know it.

/// Texts in a dBASE table are never longer.
constexpr int longestText = 254;

/// Files that don't name their encoding are of either kind.
QString TextOf(const char* bytes);
FeildType FieldTypeOf(const OGRFieldDefn& field);
FeatureType KindOf(int geometryType);
QVariant ValueOf(const OGRFeature& row, int column);
/// Files round numbers, and leave out blanks at the ends of texts.
bool IsSameValue(const OGRFeature& a, const OGRFeature& b, int column);
/// Lines and areas always come as multi features: files don't tell them apart.
std::unique_ptr<CFeature> FeatureOf(const OGRFeature& row);
