#pragma once

#include <functional>

#include "mapengine/map/core/feild_list.h"

/// Whether a new dataset or column may have the name: letters, digits and underscores.
MAP_EXPORT bool IsPlainName(const QString& name);

/// The columns as new datasets name them: "dist.m" becomes "dist_m".
MAP_EXPORT CGeoFeildList WithPlainNames(CGeoFeildList fields);

/// As much of a name as fits into that many bytes.
using NameCut = std::function<QString(const QString& name, qsizetype bytes)>;

/// The columns with names of so many bytes at most, and no two alike.
CGeoFeildList WithCutNames(CGeoFeildList fields, qsizetype longest, const NameCut& cut);

/// The columns as MapInfo files name them: with 31 bytes of code page 936 at most.
MAP_EXPORT CGeoFeildList WithMapInfoNames(CGeoFeildList fields);

/// The columns as new datasets in databases name them: "gid" and others, which a database has itself, become
/// "gid_1".
MAP_EXPORT CGeoFeildList WithFreeNames(CGeoFeildList fields);
