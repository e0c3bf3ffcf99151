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
/// Files leave out blanks at the ends of texts, and round numbers to the decimals that a column declares, or
/// to those that it has room for.
bool IsSameValue(const OGRFeature& a, const OGRFeature& b, int column, bool fillsWidth);
/// How many decimals a number needs in a dBASE table, as far as the column has room for them.
int DecimalsOf(double number, const OGRFieldDefn& column);
/// How a dBASE table says a number or a day. Throws a StoreError when the column cannot hold it.
QByteArray BytesOf(const QVariant& value, const OGRFieldDefn& column);
/// A text in another encoding, without the letters that it lacks.
QByteArray Recoded(const QByteArray& text, const QByteArray& from, const QByteArray& to);
/// Lines and areas always come as multi features: files don't tell them apart.
std::unique_ptr<CFeature> FeatureOf(const OGRFeature& row);
