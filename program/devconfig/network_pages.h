#pragma once

#include "netclient/devcontrol/network_param.h"
#include "netclient/devcontrol/stream_param.h"
#include "program/devconfig/item_page.h"

/// The dynamic DNS service that makes a device's address known.
class CNetworkDdns : public ParamPage<DdnsParamRecord>
{
    Q_OBJECT

public:
    explicit CNetworkDdns(CDunmarrowApp& app);
};

/// The account through which a device mails its alarms.
class CNetworkEmail : public ParamPage<EmailParamRecord>
{
    Q_OBJECT

public:
    explicit CNetworkEmail(CDunmarrowApp& app);
};

/// How mobile clients sign in to a device.
class CNetworkMobile : public ParamPage<MobileParamRecord>
{
    Q_OBJECT

public:
    explicit CNetworkMobile(CDunmarrowApp& app);
};

/// A device's own way to the platform.
class CNetworkPlat : public ParamPage<PlatformParamRecord>
{
    Q_OBJECT

public:
    explicit CNetworkPlat(CDunmarrowApp& app);
};

/// The smaller stream of each camera, for networks that carry little.
class CNetworkSubStream : public CameraPage<SubStreamParam>
{
    Q_OBJECT

public:
    explicit CNetworkSubStream(CDunmarrowApp& app);
};
