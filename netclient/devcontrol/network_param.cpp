#include "netclient/devcontrol/network_param.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

namespace {
using Network = NetworkParamRecord;
constexpr Field<Network> networkFields[] = {
    {u"NetworkMode", &Network::NetworkMode},
    {u"UseUPNP", &Network::UseUPNP},
    {u"Port", &Network::Port},
    {u"WebPort", &Network::WebPort},
    {u"PPPOEuser", &Network::PPPOEuser},
    {u"Password", &Network::Password},
    {u"APN", &Network::APN, MayLack},
    {u"DialCode", &Network::DialCode, MayLack},
    {u"WirelessUser", &Network::WirelessUser, MayLack},
    {u"WirelessPwd", &Network::WirelessPwd, MayLack},
    {u"RouterName", &Network::RouterName, MayLack},
    {u"RouterPwd", &Network::RouterPwd, MayLack},
    {u"IPAddr", &Network::IPAddr},
    {u"NetMask", &Network::NetMask},
    {u"GateWay", &Network::GateWay},
    {u"Dns1", &Network::Dns1},
    {u"Dns2", &Network::Dns2},
    {u"NetworkModeMask", &Network::NetworkModeMask, MayLack | ReadOnly},
    {u"WirelessIPaddr", &Network::WirelessIPaddr, MayLack | ReadOnly},
};

using Email = EmailParamRecord;
constexpr Field<Email> emailFields[] = {
    {u"SMTP", &Email::SMTP},
    {u"SendEmail", &Email::SendEmail},
    {u"SendEmailPW", &Email::SendEmailPW},
    {u"RecvEmail", &Email::RecvEmail},
    {u"Port", &Email::Port},
    {u"EmailSwitch", &Email::EmailSwitch},
    {u"SSLSwitch", &Email::SSLSwitch},
    {u"intervaltime", &Email::intervaltime},
};

using Mobile = MobileParamRecord;
constexpr Field<Mobile> mobileFields[] = {
    {u"MobileUserName", &Mobile::MobileUserName},
    {u"MobileUserPwd", &Mobile::MobileUserPwd},
    {u"MobilePort", &Mobile::MobilePort},
};

using Platform = PlatformParamRecord;
constexpr Field<Platform> platformFields[] = {
    {u"PuID", &Platform::PuID},
    {u"PlatformAddr", &Platform::PlatformAddr},
    {u"PlatformPort", &Platform::PlatformPort},
    {u"PlatformEnable", &Platform::PlatformEnable},
    {u"PlatformSelect", &Platform::PlatformSelect},
    {u"MediaConType", &Platform::MediaConType},
    {u"CompressFlag", &Platform::CompressFlag},
};

using Ddns = DdnsParamRecord;
constexpr Field<Ddns> ddnsFields[] = {
    {u"HostName", &Ddns::HostName},       {u"UserName", &Ddns::UserName},     {u"UserPW", &Ddns::UserPW},
    {u"DDNSUseFlag", &Ddns::DDNSUseFlag}, {u"ServerAddr", &Ddns::ServerAddr}, {u"UseDDNS", &Ddns::UseDDNS},
};
} // namespace

Answer<NetworkParamRecord> GetNetworkParam(LibInstance& instance, const VideoRequest& device)
{
    return getRecord(instance, device, "GetNetworkSet", CommandAge::Older, networkFields);
}

KestriloResult SetNetworkParam(LibInstance& instance, const VideoRequest& device,
                               const NetworkParamRecord& record)
{
    return setRecord(instance, device, "SetNetworkSet", networkFields, record);
}

Answer<EmailParamRecord> GetEmailParam(LibInstance& instance, const VideoRequest& device)
{
    return getRecord(instance, device, "GetEmailSet", CommandAge::Newer, emailFields);
}

KestriloResult SetEmailParam(LibInstance& instance, const VideoRequest& device,
                             const EmailParamRecord& record)
{
    return setRecord(instance, device, "SetEmailSet", emailFields, record);
}

Answer<MobileParamRecord> GetMobileParam(LibInstance& instance, const VideoRequest& device)
{
    return getRecord(instance, device, "GetMobileSet", CommandAge::Newer, mobileFields);
}

KestriloResult SetMobileParam(LibInstance& instance, const VideoRequest& device,
                              const MobileParamRecord& record)
{
    return setRecord(instance, device, "SetMobileSet", mobileFields, record);
}

Answer<PlatformParamRecord> GetPlatformParam(LibInstance& instance, const VideoRequest& device)
{
    return getRecord(instance, device, "GetPlatformSet", CommandAge::Newer, platformFields);
}

KestriloResult SetPlatformParam(LibInstance& instance, const VideoRequest& device,
                                const PlatformParamRecord& record)
{
    return setRecord(instance, device, "SetPlatformSet", platformFields, record);
}

Answer<DdnsParamRecord> GetDDNS(LibInstance& instance, const VideoRequest& device)
{
    return getRecord(instance, device, "GetDDNSSet", CommandAge::Newer, ddnsFields);
}

KestriloResult SetDDNS(LibInstance& instance, const VideoRequest& device, const DdnsParamRecord& record)
{
    return setRecord(instance, device, "SetDDNSSet", ddnsFields, record);
}

Answer<ICCardSet> GetICCard(LibInstance& instance, const VideoRequest& device)
{
    constexpr int all = 0xfff;
    const Answer<XmlElement> answer = askParameters(instance, device, "GetICCardSet", CommandAge::Newer, all);
    if (!answer)
        return answer.result;
    ICCardSet cards;
    if (const XmlElement* list = answer->find(u"CH")) {
        for (size_t i = 0; i < std::min(cards.size(), list->children.size()); ++i) {
            const XmlElement& card = list->children[i];
            cards[i] = {card.childText(u"ICCardID"), card.childText(u"ICCardLockList")};
        }
    }
    return cards;
}

KestriloResult SetICCard(LibInstance& instance, const VideoRequest& device, const ICCardSet& cards)
{
    ParameterPost post(instance, device, "SetICCardSet", "SetELockSet");
    XmlElement& list = post.parameters().add(u"CH"_s);
    list.setAttribute(u"Num"_s, QString::number(cards.size()));
    for (size_t i = 0; i < cards.size(); ++i) {
        XmlElement& card = list.add(u"videoId"_s);
        card.setAttribute(u"Id"_s, QString::number(i));
        card.add(u"ICCardID"_s, cards[i].ICCardID);
        card.add(u"ICCardLockList"_s, cards[i].ICCardLockList);
    }
    return post.send();
}
