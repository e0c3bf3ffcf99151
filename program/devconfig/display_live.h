#pragma once

#include "netclient/devcontrol/display_param.h"
#include "program/devconfig/item_page.h"

/// What the pictures of a device say: names of the cameras, and the time.
class CDisplayLive : public CameraPage<OsdParam>
{
    Q_OBJECT

public:
    explicit CDisplayLive(CDunmarrowApp& app);

private:
    using Camera = VxPlat_SoleOsdSet_t;

    bool check() override;
};
