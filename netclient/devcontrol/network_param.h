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
        return std::tuple_cat(together(r.IPAddr, r.NetMask, r.GateWay), together(r.PPPOEuser, r.Password),
                              together(r.APN, r.DialCode, r.WirelessUser, r.WirelessPwd),
                              together(r.RouterName, r.RouterPwd),
                              apart(r.Port, r.WebPort, r.NetworkMode, r.UseUPNP, r.Dns1, r.Dns2));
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
        return std::tuple_cat(together(r.SMTP, r.Port, r.SSLSwitch, r.SendEmail, r.SendEmailPW),
                              apart(r.RecvEmail, r.EmailSwitch, r.intervaltime));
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
    static auto parts(auto& r)
    {
        return std::tuple_cat(together(r.MobileUserName, r.MobileUserPwd), apart(r.MobilePort));
    }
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
        return std::tuple_cat(together(r.PuID, r.PlatformAddr, r.PlatformPort),
                              apart(r.PlatformEnable, r.PlatformSelect, r.MediaConType, r.CompressFlag));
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
        return std::tuple_cat(together(r.ServerAddr, r.HostName, r.UserName, r.UserPW),
                              apart(r.DDNSUseFlag, r.UseDDNS));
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
    /// Devices fill cards that are not in use with zeros, or leave them empty.
    bool isFree() const
    {
        return ICCardID.count(u'0') + ICCardLockList.count(u'0') == ICCardID.size() + ICCardLockList.size();
    }
    bool isSame(const ICCardEntry& other) const { return ICCardID == other.ICCardID; }
};
/// All cards that a vehicle knows; those not in use are empty.
using ICCardSet = std::array<ICCardEntry, 5>;
KESTRILO_EXPORT Answer<ICCardSet> GetICCard(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetICCard(LibInstance& instance, const VideoRequest& device,
                                         const ICCardSet& cards);
