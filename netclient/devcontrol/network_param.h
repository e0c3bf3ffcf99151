#pragma once

#include "netclient/devcontrol/parameter_values.h"

/// A device's connection to its network.
struct NetworkParamRecord
{
    ByteAddress IPAddr{};
    ByteAddress NetMask{};
    ByteAddress GateWay{};
    int Port = 0;
    int WebPort = 0;
    quint8 NetworkMode = 0;      ///< one of those in NetworkModeMask
    quint16 NetworkModeMask = 7; ///< read only: bit n for each mode n that the device has
    quint8 UseUPNP = 0;
    ByteAddress Dns1{};
    ByteAddress Dns2{};
    QString PPPOEuser;
    QString Password;
    QString APN;
    QString DialCode;
    QString WirelessUser;
    QString WirelessPwd;
    ByteAddress WirelessIPaddr{}; ///< read only: of the mobile link
    QString RouterName;
    QString RouterPwd;

    bool operator==(const NetworkParamRecord&) const = default;
    static auto parts(auto& r)
    {
        return apart(r.IPAddr, r.NetMask, r.GateWay, r.Port, r.WebPort, r.NetworkMode, r.UseUPNP, r.Dns1,
                     r.Dns2, r.PPPOEuser, r.Password, r.APN, r.DialCode, r.WirelessUser, r.WirelessPwd,
                     r.RouterName, r.RouterPwd);
    }
};
KESTRILO_EXPORT Answer<NetworkParamRecord> GetNetworkParam(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetNetworkParam(LibInstance& instance, const VideoRequest& device,
                                               const NetworkParamRecord& record);

/// The account through which a device mails its alarms.
struct EmailParamRecord
{
    QString SMTP;
    QString SendEmail;
    QString SendEmailPW;
    QString RecvEmail;
    int Port = 0;
    quint8 EmailSwitch = 0;
    quint8 SSLSwitch = 0;
    quint8 intervaltime = 0;

    bool operator==(const EmailParamRecord&) const = default;
    static auto parts(auto& r)
    {
        return apart(r.SMTP, r.SendEmail, r.SendEmailPW, r.RecvEmail, r.Port, r.EmailSwitch, r.SSLSwitch,
                     r.intervaltime);
    }
};
KESTRILO_EXPORT Answer<EmailParamRecord> GetEmailParam(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetEmailParam(LibInstance& instance, const VideoRequest& device,
                                             const EmailParamRecord& record);

/// How mobile clients sign in to a device.
struct MobileParamRecord
{
    QString MobileUserName;
    QString MobileUserPwd;
    int MobilePort = 0;

    bool operator==(const MobileParamRecord&) const = default;
    static auto parts(auto& r) { return apart(r.MobileUserName, r.MobileUserPwd, r.MobilePort); }
};
KESTRILO_EXPORT Answer<MobileParamRecord> GetMobileParam(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetMobileParam(LibInstance& instance, const VideoRequest& device,
                                              const MobileParamRecord& record);

/// A device's own way to the platform. A wrong value cuts it off.
struct PlatformParamRecord
{
    QString PuID;
    QString PlatformAddr;
    int PlatformPort = 0;
    quint8 PlatformEnable = 0;
    quint8 PlatformSelect = 0; ///< the protocol
    quint8 MediaConType = 0;   ///< 0 UDP, 1 TCP
    quint8 CompressFlag = 0;

    bool operator==(const PlatformParamRecord&) const = default;
    static auto parts(auto& r)
    {
        return apart(r.PuID, r.PlatformAddr, r.PlatformPort, r.PlatformEnable, r.PlatformSelect,
                     r.MediaConType, r.CompressFlag);
    }
};
KESTRILO_EXPORT Answer<PlatformParamRecord> GetPlatformParam(LibInstance& instance,
                                                             const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetPlatformParam(LibInstance& instance, const VideoRequest& device,
                                                const PlatformParamRecord& record);

/// The dynamic DNS service that makes a device's address known.
struct DdnsParamRecord
{
    QString HostName;
    QString UserName;
    QString UserPW;
    int DDNSUseFlag = 0;
    quint8 ServerAddr = 0; ///< the service: 3 "3322", 4 "dyndns"
    quint8 UseDDNS = 0;

    bool operator==(const DdnsParamRecord&) const = default;
    static auto parts(auto& r)
    {
        return apart(r.HostName, r.UserName, r.UserPW, r.DDNSUseFlag, r.ServerAddr, r.UseDDNS);
    }
};
KESTRILO_EXPORT Answer<DdnsParamRecord> GetDDNS(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetDDNS(LibInstance& instance, const VideoRequest& device,
                                       const DdnsParamRecord& record);

/// A card that opens locks of a vehicle.
struct ICCardEntry
{
    QString ICCardID;
    QString ICCardLockList; ///< a character for each lock, "1" for those that the card opens

    bool operator==(const ICCardEntry&) const = default;
};
/// A card that somebody has removed or replaced stays as it is now: its locks were meant for another.
inline void applyChanges(ICCardEntry& now, const ICCardEntry& before, const ICCardEntry& wanted)
{
    const bool isSameCard = wanted.ICCardID == before.ICCardID;
    if (!(wanted == before) && !(isSameCard && now.ICCardID != before.ICCardID))
        now = wanted;
}
/// All cards that a vehicle knows; those not in use are empty.
using ICCardSet = std::array<ICCardEntry, 5>;
KESTRILO_EXPORT Answer<ICCardSet> GetICCard(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetICCard(LibInstance& instance, const VideoRequest& device,
                                         const ICCardSet& cards);
