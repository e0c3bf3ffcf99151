#pragma once

#include "demo/demo_platform.h"
#include "mappage/tamsel.h"
#include "support/base/files.h"
#include "tests/testing/home.h"

/// Map pages as the program has them, beside a demo platform whose map server gives them everything: tiles,
/// addresses and places.
struct MapPages
{
    MapPages()
    {
        const QString server = QStringLiteral("http://127.0.0.1:%1").arg(platform.mapPort());
        const QString services = QStringLiteral("<WebServices><Service name='PlaceSearch' servers='%1'/>"
                                                "<Service name='AddressLookup' servers='%1'/></WebServices>");
        if (!writeFile(Folders::settings() + QStringLiteral("/WebServices.xml"),
                       services.arg(server).toUtf8()))
            qWarning("no web services");
        GisInitLib();
        GisSetMapLibOpction({.mapType = 7,
                             .serverUrl = server + QStringLiteral("/Hallowel.exe"),
                             .addressService = PlatformAddresses});
    }
    ~MapPages() { GisReleaseLib(); }

    Home home;
    DemoPlatform platform;
};
