#pragma once

#include <vector>

#include "netclient/session/session.h"

/// A media distribution or media storage server.
struct MediaServer
{
    QString ServerID;
    QString ServerName;
    QString ServerIP;
    int ServerPort = 0;
};
KESTRILO_EXPORT Answer<std::vector<MediaServer>> QueryMduInfo(LibInstance& instance);
KESTRILO_EXPORT Answer<std::vector<MediaServer>> QueryMsuInfo(LibInstance& instance);

/// Version of the client that the platform offers for download.
KESTRILO_EXPORT Answer<QString> GetCMUVersionInfo(LibInstance& instance);

/// A map server and the area it shows.
struct MAP_SERVER_INFO
{
    QString MapIP;
    QString CMUIP; ///< the central server that it belongs to
    int MapPort = 0;
    double lng1 = 0; ///< two opposite corners, in degrees
    double lat1 = 0;
    double lng2 = 0;
    double lat2 = 0;
};
KESTRILO_EXPORT Answer<std::vector<MAP_SERVER_INFO>> MapServerList(LibInstance& instance);
