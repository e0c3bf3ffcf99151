/*
 * Puts the layers that a file describes into a map, and turns the places of their data into the
 * text that a file holds and back. StoredSource checks each short form with SourceOf before it
 * picks one, so a change to either must keep the pair in step. Connections take another way:
 * StoredSource strips the password, KeepPasswords hands it to KeepPassword, and SourceOf asks
 * WithKeptPassword for it.
 */
#include "mapengine/map/documents/stored_map.h"

#include <QRegularExpression>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/documents/kept_passwords.h"

using namespace Qt::StringLiterals;

CGeoLayer* AddStoredLayer(StoredLayer stored)
{
    // Has to be fetched first: the next line moves the layer out of stored.
    CGeoMap& map = stored.layer->GetGeoMap();
    CGeoLayer* layer = map.GetGeoLayerList()->AddLayer(std::move(stored.layer));
    // Workspaces don't say in which system a bound is. Small numbers on a map of metres are degrees.
    const CProjection* shown = map.GetSpatialRef();
    if (stored.system.isEmpty() && shown && !shown->IsLatLong() &&
        RectB(-180, -90, 180, 90).ContainRect(layer->GetBound()))
        stored.system = CProjection::CreateProjection(4326)->GetDefinition();

    std::vector<CGeoLayer*> all = layer->GetParts();
    all.push_back(layer);
    std::vector<RectB> bounds;
    // The bounds from the file are noted before Open and handed back by index after it, so both
    // vectors must keep the same order.
    for (const CGeoLayer* part : all)
        bounds.push_back(part->GetBound());
    if (!layer->Open(stored.source, stored.dataset) && layer->GetLayerType() != LayerType::Tile)
        layer->TellError(u"no data can be opened"_s);
    for (size_t i = 0; i < all.size(); ++i)
        all[i]->ExpectBound(bounds[i], CProjection::CreateProjection(stored.system));
    return layer;
}

QString FolderOf(const QString& path)
{
    // Without a slash lastIndexOf gives -1, so the folder is empty.
    return path.left(path.lastIndexOf(u'/') + 1);
}

/// A colon before any slash: an address, a drive, or GDAL's way to a database ("PG:...", "MSSQL:...").
static bool hasScheme(const QString& source)
{
    static const QRegularExpression scheme(u"^[^/\\\\]*:"_s);
    return scheme.match(source).hasMatch();
}

/// To what may want a password.
static bool isConnection(const QString& source)
{
    return source.startsWith("NetData="_L1, Qt::CaseInsensitive) || hasScheme(source);
}

bool IsRelative(const QString& stored)
{
    return !stored.isEmpty() && stored[0] != u'/' && stored[0] != u'\\' && !hasScheme(stored);
}

QString SourceOf(const QString& stored, const QString& folder)
{
    const QString source = CDataInstanceMgr::GetDataInstanceMgr().GetConnection(stored);
    if (isConnection(source))
        return WithKeptPassword(source);
    if (source != stored || !IsRelative(stored))
        return source;
    // With the folder "/maps/", ".\roads\a.shp" becomes "/maps/roads/a.shp".
    QString file = QString(stored).replace(u'\\', u'/');
    while (file.startsWith("./"_L1))
        file.remove(0, 2);
    return folder + file;
}

QString KeepPasswords(const CGeoMap& map)
{
    QStringList reasons;
    const CGeoLayerList& layers = *map.GetGeoLayerList();
    for (int i = 0; i < layers.GetLayerCount(); ++i) {
        const QString source =
            CDataInstanceMgr::GetDataInstanceMgr().GetConnection(layers.GetLayer(i)->GetDbFileName());
        if (const QString reason = isConnection(source) ? KeepPassword(source) : QString(); !reason.isEmpty())
            reasons.append(reason);
    }
    // Layers of one database can fail for the same reason, which is told once.
    reasons.removeDuplicates();
    return reasons.join(u'\n');
}

QString StoredSource(const QString& source, const QString& folder)
{
    const QString whole = CDataInstanceMgr::GetDataInstanceMgr().GetConnection(source);
    if (isConnection(whole))
        return CDataInstanceMgr::WithoutPassword(whole);
    if (folder.isEmpty() || !whole.startsWith(folder))
        return whole;
    const QString relative = whole.sliced(folder.size()).replace(u'/', u'\\');
    // Names that look like something else, "12:30.db" say, are found in ".".
    for (const QString& stored : {relative, u".\\"_s + relative}) {
        // "12:30.db" alone would pass for a scheme, but in ".\12:30.db" a backslash comes before
        // the colon. A file name that itself has a backslash comes back with a slash, so it fits
        // neither form and the whole path is stored.
        if (SourceOf(stored, folder) == whole)
            return stored;
    }
    return whole;
}
