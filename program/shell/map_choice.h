#pragma once

#include <functional>
#include <vector>

#include <QObject>

#include "netclient/services/servers.h"
#include "program/shell/editions.h"
#include "support/base/background.h"

/// What all map pages have in common.
struct MapOptions
{
    int addressMode = 0; ///< the client mode
    int language = 1;    ///< 1 Chinese, 2 English
    int mapType = 0;
    int addressService = 0;
    QString serverUrl; ///< of the platform's own map; empty while it does not answer
    QString workspace;

    friend bool operator==(const MapOptions&, const MapOptions&) = default;
};

/// Decides which map the map pages show, and whether the platform's own map server can be used. The map pages
/// follow the signals.
class MapChoice : public QObject
{
    Q_OBJECT

public:
    /// Whether a map server answers; blocks, and runs in the background.
    using Verify = std::function<bool(const QString& host, int port, int timeoutMs)>;
    explicit MapChoice(Verify verify) : verify(std::move(verify)) {}

    /// After a login and whenever the language changed. The edition may be null.
    void setEdition(const EditionLanguageEntry* edition, int clientMode, int languageIndex);

    /// The platform named its map servers: the one that belongs to the central server is checked and used.
    void OnMapServerList(const std::vector<MAP_SERVER_INFO>& servers, const QString& centralServer);
    /// The operator chose another map.
    void ApplyMapType(int mapType);

    const MapOptions& options() const { return current; }

signals:
    void optionsChanged(const MapOptions& options);
    /// The area that the map server covers, to be shown.
    void areaChosen(const MAP_SERVER_INFO& area);

private:
    Verify verify;
    std::vector<MapServiceEntry> maps;
    MapOptions current;
    BackgroundRequest check;
};
