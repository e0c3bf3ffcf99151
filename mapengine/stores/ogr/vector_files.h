#pragma once

#include <deque>
#include <optional>
#include <set>

#include <QTemporaryDir>

#include "mapengine/map/core/feature.h"
#include "mapengine/map/core/feild_list.h"

class OGRFieldDefn;
class OGRSpatialReference;

// Shapefiles and MapInfo files on the disk. Each is several files with one name, of which a path names the
// main one. What fails throws a StoreError.

bool IsMapInfo(const QString& path);
bool IsShapefile(const QString& path);

/// Another text when somebody has replaced or changed the files.
QString StateOfFiles(const QString& path);
/// The name of a shapefile's table (dbase_table.h); empty where it has none.
QString TableOf(const QString& path);
/// Of a MapInfo file, whose texts are then of any.
bool SaysNoEncoding(const QString& path);
/// Of a MapInfo file with Western, Russian or similar texts.
bool HasOneByteLetters(const QString& path);
/// Where a MapInfo file can hold features; not valid: anywhere.
RectB RoomOf(const QString& path);
/// GDAL tells the system of an empty MapInfo file only to who may write: so it gets a copy.
QString SystemOfEmpty(const QString& path);

/// Makes a shapefile, or a MapInfo file for ".tab".
void CreateFiles(const QString& path, const CGeoFeildList& fields, const QString& system, FeatureType type);
/// The files of an empty dataset, in a folder beside it. The columns are of the fields in the same order.
std::unique_ptr<QTemporaryDir> MakeFiles(const QString& path, const CGeoFeildList& fields,
                                         std::deque<OGRFieldDefn>& columns, const OGRSpatialReference* system,
                                         int geometryType, const RectB& room);
/// Of a shapefile without shapes, which nobody else may have open; None is any that comes first.
void SayKind(const QString& path, FeatureType kind);
/// False for a shapefile whose table hasn't a row for each shape, or whose head says that it ends before its
/// last one: GDAL would write new features over others.
bool CanTakeShapes(const QString& path);
/// Takes back what was added to a shapefile last, which nobody else may have open.
void RemoveLastRow(const QString& path);
/// A copy to edit, in a folder beside the files.
std::unique_ptr<QTemporaryDir> CopyFiles(const QString& path);
/// Throws where the edited copy differs from the files in more than the values that were changed, each a row
/// and a column, and so many new features.
void CompareFiles(const QString& path, const QString& edited, const std::set<std::pair<int, int>>& changed,
                  int added);
/// Puts the files of such a folder in place of a dataset's, if that is still in the given state; when it
/// fails, all is as before.
void ReplaceFiles(const QString& path, QTemporaryDir& aside, const std::optional<QString>& state = {});
