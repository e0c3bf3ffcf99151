#include "netclient/devcontrol/locks.h"

#include "netclient/devcontrol/parameter_request.h"
#include "netclient/session/push_reader.h"
#include "support/base/time.h"

using namespace Qt::StringLiterals;

namespace {
/// Ok when the platform answers right now. One that stands still is sent orders all the same, and would carry
/// them out whenever it goes on: nothing may be unsealed when nobody stands there any more.
KestriloResult wake(LibInstance& instance)
{
    const KestriloResult result = SessionRequest(instance, "CU_HeartBeat").addUser().fetch().result;
    setUnknown(false); // a question changes nothing
    return result == KestriloResult::NoAnswer ? KestriloResult::SendFailed : result;
}

KestriloResult commandLocks(LibInstance& instance, const VideoRequest& vehicle, const LockSelection& locks,
                            QByteArrayView command, const std::function<bool()>& maySend)
{
    QString selection;
    for (const bool chosen : locks)
        selection += chosen ? u'1' : u'0';
    XmlElement document = deviceDocument(instance, vehicle, command);
    document.add(u"GUID"_s, vehicle.GUID.text());
    document.add(u"DomainID"_s, vehicle.DomainID);
    document.add(u"LockValue"_s, selection);
    return PostDeviceCommand(instance, vehicle, command, document, maySend);
}

QueryText device(const VideoRequest& vehicle)
{
    return QueryText().add("PUID", vehicle.PUID.text());
}

Answer<ELockSet> queryLockSet(LibInstance& instance, const VideoRequest& vehicle, QByteArrayView command)
{
    const Answer<XmlElement> answer = askInTurn(instance, vehicle, command, device(vehicle));
    const XmlElement* channel = answer ? answer->find(u"CH") : nullptr;
    if (!channel)
        return KestriloResult::Failed;
    ELockSet locks;
    size_t count = 0;
    for (const XmlElement& element : channel->children) {
        if (element.name != "videoId"_L1 || count == locks.size())
            continue;
        bool hasPlace = false;
        const int place = element.attribute(u"Id").toInt(&hasPlace);
        locks[count] = {hasPlace ? place : int(count), element.childText(u"LockFlag").toInt() != 0,
                        element.childText(u"LockId").left(15)};
        ++count;
    }
    return locks;
}
} // namespace

KestriloResult SetValueLock(LibInstance& instance, const VideoRequest& vehicle, const LockSelection& locks,
                            const std::function<bool()>& maySend)
{
    return commandLocks(instance, vehicle, locks, "LkCtrlCMDLock", maySend);
}

KestriloResult GetValueLock(LibInstance& instance, const VideoRequest& vehicle, const LockSelection& locks,
                            const std::function<bool()>& maySend)
{
    KestriloResult awake = KestriloResult::Ok;
    const KestriloResult result = commandLocks(instance, vehicle, locks, "LkCtrlCMDUNLock", [&] {
        awake = wake(instance);
        return awake == KestriloResult::Ok && (!maySend || maySend());
    });
    return awake == KestriloResult::Ok ? result : awake;
}

KestriloResult BatchCMDUNLock(LibInstance& instance, const QString& request,
                              const std::function<bool()>& maySend)
{
    constexpr qsizetype longest = 10'239;
    if (request.toUtf8().size() > longest)
        return KestriloResult::Failed;
    if (const KestriloResult awake = wake(instance); awake != KestriloResult::Ok)
        return awake;
    if (maySend && !maySend())
        return KestriloResult::SendFailed;
    return SessionRequest(instance, "BatchLkCtrlCMDUNLock").addUser().addPairs(request).ask().result;
}

Answer<LockStateRecord> QueryRealTimeLockState(LibInstance& instance, const VideoRequest& vehicle)
{
    const Answer<XmlElement> answer = SendDeviceCommand(instance, vehicle, "GetELockState", device(vehicle));
    if (!answer || verdict(*answer) != KestriloResult::Ok)
        return KestriloResult::Failed;
    const auto state = readLockState(answer->childText(u"ELState"));
    if (!state)
        return KestriloResult::Failed;
    return LockStateRecord{DeviceId(answer->childText(u"GUID")),
                           {},
                           *state,
                           PlatformTime::parse(answer->childText(u"Time")),
                           answer->childText(u"CarNumber")};
}

Answer<ELockSet> GetElectronicLockID(LibInstance& instance, const VideoRequest& vehicle)
{
    return queryLockSet(instance, vehicle, "GetELockSet");
}

Answer<ELockSet> SearchElectronicLockID(LibInstance& instance, const VideoRequest& vehicle)
{
    return queryLockSet(instance, vehicle, "SearchELockID");
}

KestriloResult SetElectronicLockID(LibInstance& instance, const VideoRequest& vehicle, const ELockSet& locks)
{
    XmlElement document = deviceDocument(instance, vehicle, "SetELockSet");
    XmlElement& channel = document.add(u"parameters"_s).add(u"CH"_s);
    channel.setAttribute(u"Num"_s, QString::number(locks.size()));
    for (const ELockEntry& lock : locks) {
        XmlElement& element = channel.add(u"videoId"_s);
        element.setAttribute(u"Id"_s, QString::number(lock.Id));
        element.add(u"LockFlag"_s, lock.LockFlag ? u"1"_s : u"0"_s);
        element.add(u"LockId"_s, lock.LockId);
    }
    return inTurn(instance, vehicle,
                  [&] { return PostDeviceCommand(instance, vehicle, "SetELockSet", document); });
}
