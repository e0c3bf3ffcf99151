/*
 * Asks a Web Map Service for pictures of grid squares. MakeTilePath turns the bound of a tile into
 * a GetMap request with the EPSG code and the chosen layers, and Open fetches and keeps the
 * service's description. The mutex lets layers and description change while addresses are being
 * made; grid and EPSG code are not under it, so set them before tiles are asked for.
 */
#include "mapengine/map/tiles/wms_tile_provider.h"

#include "support/base/xml.h"
#include "support/http/http.h"

using namespace Qt::StringLiterals;

std::unique_ptr<CWMSTileProvider> CWMSTileProvider::CreateObject()
{
    std::unique_ptr<CWMSTileProvider> made(new CWMSTileProvider);
    // Definition and requests start from the same code, so the grid and the SRS sent agree.
    made->SetProject(CProjection::CreateProjection(made->epsgCode)->GetDefinition());
    return made;
}

void CWMSTileProvider::SetFirstLevel(int rows, int columns, const RectB& bound, const QString& definition)
{
    constexpr int unknownSystem = 999999;
    SetFirstLevelRowCols(rows, columns);
    SetBound(bound);
    SetProject(definition);
    // Must follow SetProject, as the code is taken from the system just set.
    epsgCode = GetSpatialRef() ? GetSpatialRef()->GetEpsgCode() : unknownSystem;
}

void CWMSTileProvider::AddVisibleLayer(const QString& name)
{
    std::lock_guard lock(mutex);
    layers.insert(name);
}

void CWMSTileProvider::RemoveVisibleLayer(const QString& name)
{
    std::lock_guard lock(mutex);
    layers.erase(name);
}

void CWMSTileProvider::ClearVisibleLayer()
{
    std::lock_guard lock(mutex);
    layers.clear();
}

std::set<QString> CWMSTileProvider::GetVisibleLayers() const
{
    std::lock_guard lock(mutex);
    return layers;
}

QByteArray CWMSTileProvider::GetCapabilities() const
{
    std::lock_guard lock(mutex);
    return capabilities;
}

void CWMSTileProvider::SetCapabilities(const QByteArray& document)
{
    std::lock_guard lock(mutex);
    capabilities = document;
}

bool CWMSTileProvider::Open(const QString& source, HttpClient& http)
{
    const HttpAnswer answer = http.HttpDownload(source + "?SERVICE=WMS&REQUEST=GetCapabilities"_L1);
    const std::optional<XmlElement> root = answer.ok() ? parseXml(answer.body) : std::nullopt;
    // Nothing is stored until all tests are passed, so a failure leaves the earlier document in
    // place.
    if (!root || root->name.compare("WMT_MS_Capabilities"_L1, Qt::CaseInsensitive) != 0)
        return false;
    const XmlElement* capability = root->child(u"Capability");
    if (!capability || !capability->child(u"Layer"))
        return false;
    SetCapabilities(answer.body);
    return true;
}

QString CWMSTileProvider::MakeTilePath(const QString& server, const TileId& tile) const
{
    const RectB box = GetTileBound(tile);
    // Fixed notation, as large or tiny coordinates would otherwise get an exponent.
    const auto number = [](double value) { return QString::number(value, 'f', 15); };
    const QString size = QString::number(GetTileSize());
    QString path =
        server + "?service=wms&request=getmap&BBOX="_L1 +
        QStringList{number(box.minX), number(box.minY), number(box.maxX), number(box.maxY)}.join(u',') +
        "&scalex="_L1 + number(GetTileSize() / box.Width()) + "&scaley="_L1 +
        number(GetTileSize() / box.Height()) + "&WIDTH="_L1 + size + "&HEIGHT="_L1 + size + "&SRS=EPSG:"_L1 +
        QString::number(epsgCode) + "&version=1.0.0&FORMAT=image/png"_L1;

    std::lock_guard lock(mutex);
    if (!layers.empty()) {
        // Each UTF-8 byte is escaped, the commas too: "a,b" becomes "%61%2C%62". The set is
        // sorted, so the same layers give the same address in whatever order they were added.
        const QByteArray names = QStringList(layers.begin(), layers.end()).join(u',').toUtf8();
        path += "&LAYERS=%"_L1 + QString::fromLatin1(names.toHex('%').toUpper());
    }
    return path;
}
