#pragma once

#include "program/live/page_preview.h"
#include "tests/program/live/client.h"

/// The live page with electronic locks, told of all that happens.
struct LivePage : Client
{
    explicit LivePage(const DemoOptions& options = {.vehicles = 12, .tankers = true}) : Client(options)
    {
        app.settings.clientMode = ClientMode::Locks;
        subscribe();
        page = std::make_unique<CPagePreview>(app);
        page->resize(1400, 860);
        page->show();
        emit app.deviceTree.loaded(); // it was loaded before the page was made
    }

    std::unique_ptr<CPagePreview> page;
};
