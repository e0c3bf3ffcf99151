#pragma once

#include <mutex>
#include <set>

#include "mapengine/map/tiles/tms_tile_provider.h"

/// A Web Map Service, such as the platform's own map server, asked for squares of a grid. Its layers may be
/// chosen at any time.
class MAP_EXPORT CWMSTileProvider : public CTMSTileProvider
{
public:
    /// One tile of all degrees on the first level, and no server yet.
    static std::unique_ptr<CWMSTileProvider> CreateObject();

    /// Another grid. Without a definition the server is asked for coordinates of no known system.
    void SetFirstLevel(int rows, int columns, const RectB& bound, const QString& definition);

    // The layers that the pictures show; without any the server decides.
    void AddVisibleLayer(const QString& name);
    void RemoveVisibleLayer(const QString& name);
    void ClearVisibleLayer();
    std::set<QString> GetVisibleLayers() const;

    /// What the service says of itself and its layers: a document, empty until Open has fetched it.
    QByteArray GetCapabilities() const;
    void SetCapabilities(const QByteArray& document);

    bool Open(const QString& source, HttpClient& http) override;
    bool HasOwnScales() const override { return true; }

protected:
    QString MakeTilePath(const QString& server, const TileId& tile) const override;

private:
    CWMSTileProvider() : CTMSTileProvider(TileType::Wms, TileStyle::Map, MImageType::Png) {}

    int epsgCode = 4326;
    mutable std::mutex mutex; ///< of what follows
    std::set<QString> layers;
    QByteArray capabilities;
};
