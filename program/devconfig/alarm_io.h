#pragma once

#include "netclient/devcontrol/alarm_param.h"
#include "program/devconfig/item_page.h"

/// What a device does when one of its alarm inputs reports.
class CAlarmIO : public ItemPage<IOAlarmParam, VxPlat_SoleIOAlarmSet_t>
{
    Q_OBJECT

public:
    explicit CAlarmIO(CDunmarrowApp& app);

private:
    QStringList names() override;
};
