#pragma once

#include <functional>
#include <vector>

#include <QObject>
#include <QTimer>

#include "mappage/tamsel.h"
#include "netclient/services/servers.h"
#include "program/state/editions.h"
#include "program/state/sys_config.h"
#include "support/base/background.h"

/// Shows a page the area that the platform's map covers, unless the page has been moved before it was told.
void showArea(CGisMapPage* page, const MAP_SERVER_INFO& area);

/// Decides which map the map pages show and whether the platform's own map server can be used. The pages
/// follow the signals. Lives on the GUI thread.
class MapChoice : public QObject
{
    Q_OBJECT

public:
    /// Whether a map server answers within a time; blocks, and runs in the background.
    using Verify = std::function<bool(const QString& host, int port, int timeoutMs)>;
    MapChoice(const SysConfig& settings, Verify verify);

    /// The operator chose an edition's language; null when there is none.
    void setEdition(const EditionLanguageEntry* chosen);
    /// The platform named its map servers: the one that belongs to this central server is used as soon as it
    /// answers.
    void OnMapServerList(const std::vector<MAP_SERVER_INFO>& servers, const QString& centralServer);
    /// The session ended: its map server must not learn where the vehicles of another platform are.
    void stop();
    /// The operator chose another map.
    void ApplyMapType(int mapType);

    const GIS_LIB_OPTION& options() const { return current; }

signals:
    void optionsChanged(const GIS_LIB_OPTION& options);
    /// The area that the platform's map covers, to be shown.
    void areaChosen(const MAP_SERVER_INFO& area);

private:
    void change(const GIS_LIB_OPTION& options);
    void useServer(const QString& url);
    void checkServer();

    const SysConfig& settings;
    const Verify verify;
    EditionLanguageEntry edition;
    GIS_LIB_OPTION current;
    MAP_SERVER_INFO server;
    BackgroundRequest check;
    QTimer retry;
};
