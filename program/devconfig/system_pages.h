#pragma once

#include "netclient/devcontrol/device_param.h"
#include "program/devconfig/item_page.h"

/// What the device is.
class CSystemInfo : public ParamPage<SystemBaseInfo>
{
    Q_OBJECT

public:
    explicit CSystemInfo(CDunmarrowApp& app);
};

/// Sends groups of settings back to what the device came with.
class CAdvancedDefault : public ParamPage<DefaultSetFlags>
{
    Q_OBJECT

public:
    explicit CAdvancedDefault(CDunmarrowApp& app);

    bool save() override;

private:
    bool isWorthSending() const override;

    std::vector<QCheckBox*> groups;
};

/// What the device does when something is wrong with itself.
class CAdvancedEvents : public ItemPage<AbnormalParam, VxPlat_SoleAbnormalSet_t>
{
    Q_OBJECT

public:
    explicit CAdvancedEvents(CDunmarrowApp& app);

private:
    std::vector<int> positions() override;
    QStringList names() override;
};

/// When the device restarts by itself.
class CAdvancedMainTain : public ParamPage<MaintainSet>
{
    Q_OBJECT

public:
    explicit CAdvancedMainTain(CDunmarrowApp& app);

private:
    void valuesShown() override;
    EditedRecord<MaintainSet>::Check checkOfBoth() const override;
    std::vector<ListedValue> days() const;

    QComboBox* period;
    QComboBox* day;
};
