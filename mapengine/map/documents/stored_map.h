#pragma once

#include <vector>

#include <QRgb>

#include "mapengine/map/core/geo_layer.h"

/// A layer that a file describes. It is made for a map, but not in it yet, and its data isn't open.
struct StoredLayer
{
    std::unique_ptr<CGeoLayer> layer;
    QString source{}; ///< as CGeoLayer::Open wants it
    QString dataset{};
    QString system{}; ///< of the bound that the file names; empty: unknown
};

/// How people have arranged the layers of a map: in groups, which nest.
struct ArrangedLayer
{
    CGeoLayer* layer = nullptr; ///< null: a group
    QString group{};            ///< its name
    std::vector<ArrangedLayer> members{};
    bool checked = false; ///< of a group without members, which has nothing else to show
};

/// What a workspace or document says of a map. Whoever reads one may take a part of it.
struct StoredMap
{
    struct Level
    {
        int level;
        double scaleX; ///< pixels for a map unit at 96 DPI
        double scaleY;
    };

    QString symbolLibrary;
    QString projection;
    std::optional<QRgb> mapColor;
    std::vector<Level> levels;
    std::optional<PointD> center;
    int level = 1;                   ///< shown around the centre
    std::vector<StoredLayer> layers; ///< from below
    std::vector<ArrangedLayer> arrangement{}; ///< of the same layers; documents alone have one
};

/// Puts a layer into its map, above all but the decoration layer, and opens its data. A layer whose data
/// can't be opened stays, empty; the log says why.
MAP_EXPORT CGeoLayer* AddStoredLayer(StoredLayer stored);

// Where the data of layers lies. Files in the folder of a workspace or document, or below it, are named from
// there, with "\", for other programs. Passwords are left out (see kept_passwords.h).

/// Why passwords of a map's layers can't be kept; nothing when all are.
QString KeepPasswords(const CGeoMap& map);
/// The text for a file of a folder, which ends with a slash or is empty.
QString StoredSource(const QString& source, const QString& folder);
/// What CGeoLayer::Open wants, of such a text.
QString SourceOf(const QString& stored, const QString& folder);
/// A file named from somewhere, not a whole path, a drive, an address or the like.
bool IsRelative(const QString& stored);
/// The part of a path up to and with its last slash.
QString FolderOf(const QString& path);
