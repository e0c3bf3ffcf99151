#include "netclient/tvwall/zones.h"

#include "netclient/tvwall/wall_request.h"

using namespace Qt::StringLiterals;

namespace {
Answer<QString> wholeText(SessionRequest& request)
{
    const Answer<QByteArray> body = request.fetch();
    return body ? Answer(QString::fromUtf8(*body)) : body.result;
}

Answer<QByteArray> shortAnswer(SessionRequest& request)
{
    constexpr qsizetype length = 3;
    const Answer<QByteArray> body = request.fetch();
    return body ? Answer(body->left(length).leftJustified(length, '\0')) : body.result;
}

/// A request about one unit of a zone, up to what is asked of it.
SessionRequest unitRequest(LibInstance& instance, QByteArrayView command, const QString& defenseID,
                           const QString& guid)
{
    SessionRequest request(instance, command);
    request.add("DefenseID", defenseID).add("GUID", guid);
    return request;
}

Answer<QByteArray> commandZone(LibInstance& instance, QByteArrayView command, const QString& puid,
                               const QString& domainID, const QueryText& query)
{
    if (domainID.isEmpty() || puid.isEmpty())
        return KestriloResult::Failed;
    Answer<DeviceAnswer> answer = exchangeWithDevice(instance, "POST", command, query);
    return answer ? Answer(std::move(answer.value.message)) : answer.result;
}

QueryText zoneQuery(LibInstance& instance, const QString& domainID)
{
    const auto session = libraryOf(instance).session();
    QueryText query;
    query.add("CUID", session ? session->info().user : QString()).add("DomainID", domainID);
    return query;
}
} // namespace

Answer<QString> QueryAreaInfo(LibInstance& instance, const QString& user, const QString& areaID)
{
    SessionRequest request(instance, "QueryAreaInfo");
    request.add("User", user);
    if (areaID == "0"_L1)
        request.add("DomainID", request.info().DomainID);
    else
        request.add("AreaID", areaID);
    return wholeText(request);
}

Answer<QString> QueryDefensInfo(LibInstance& instance, const QString& domainID, const QString& defenseID)
{
    return wholeText(
        SessionRequest(instance, "QueryDefenseInfo").add("DefenseID", defenseID).add("DomainID", domainID));
}

Answer<QByteArray> QueryMap(LibInstance& instance, const QString& domainID, const QString& defenseID)
{
    return shortAnswer(
        SessionRequest(instance, "QueryMap").add("DefenseID", defenseID).add("DomainID", domainID));
}

Answer<QByteArray> GetDefensState(LibInstance& instance, const QString& domainID, const QString& defenseID)
{
    // The platform's answers to the requests about the state lack a letter.
    return shortAnswer(SessionRequest(instance, "GetDefenseState")
                           .answeredAs("GetDefensState")
                           .add("DefenseID", defenseID)
                           .add("DomainID", domainID));
}

Answer<QByteArray> SetDefensState(LibInstance& instance, const QString& domainID, const QString& defenseID,
                                  qint8 setState)
{
    return shortAnswer(SessionRequest(instance, "SetDefenseState")
                           .answeredAs("SetDefensState")
                           .add("DefenseID", defenseID)
                           .add("setState", setState)
                           .add("DomainID", domainID));
}

Answer<QString> QueryActionLinkCfg(LibInstance& instance, const QString& domainID, const QString& defenseID,
                                   const QString& guid)
{
    return wholeText(unitRequest(instance, "QueryActionLinkCfg", defenseID, guid).add("DomainID", domainID));
}

Answer<QByteArray> GetGUPos(LibInstance& instance, const QString& domainID, const QString& defenseID,
                            const QString& guid)
{
    return shortAnswer(unitRequest(instance, "GetGUPos", defenseID, guid).add("DomainID", domainID));
}

Answer<QByteArray> GetGUType(LibInstance& instance, const QString& domainID, const QString& defenseID,
                             const QString& guid)
{
    return shortAnswer(unitRequest(instance, "GetGUType", defenseID, guid).add("DomainID", domainID));
}

Answer<QByteArray> GetGUByPass(LibInstance& instance, const QString& domainID, const QString& defenseID,
                               const QString& guid)
{
    return unitRequest(instance, "GetGUByPass", defenseID, guid).add("DomainID", domainID).fetch();
}

Answer<QByteArray> SetGUByPass(LibInstance& instance, const QString& domainID, const QString& defenseID,
                               const QString& guid, qint8 bypass)
{
    return shortAnswer(unitRequest(instance, "SetGUByPass", defenseID, guid)
                           .add("bypass", bypass)
                           .add("DomainID", domainID));
}

Answer<QByteArray> VistaCMDArming(LibInstance& instance, const QString& domainID, const QString& puid,
                                  int cmdCode)
{
    return commandZone(instance, "VistaCMDArming", puid, domainID,
                       zoneQuery(instance, domainID).add("PUID", puid).add("CMDCode", cmdCode));
}

Answer<QByteArray> VistaCMDBypass(LibInstance& instance, const QString& domainID, const QString& puid,
                                  int channel)
{
    return commandZone(instance, "VistaCMDBypass", puid, domainID,
                       zoneQuery(instance, domainID).add("Channel", channel).add("PUID", puid));
}
