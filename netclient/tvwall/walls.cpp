#include "netclient/tvwall/walls.h"

#include "netclient/tvwall/wall_request.h"
#include "support/records/device_id.h"

using namespace Qt::StringLiterals;

namespace {
/// Commands to decoders and matrices name no device record, so no gateway is looked up for them.
const QString noGateway = u"172.0.0.1"_s;
const QString noCamera = u"NULL"_s;

/// What the requests about walls, tours and groups are called, and their elements.
struct KindNames
{
    const char* remove;
    const char* list;
    const char16_t* listElement;
    const char16_t* item;
    const char* id;
    const char16_t* number;
    const char16_t* name;
};
constexpr KindNames kindNames[] = {
    {"TWConfigDelete", "QueryTWList", u"TWList", u"TW", "TVID", u"TVNO", u"Name"},
    {"TourConfigDelete", "QueryTourList", u"TourList", u"Tour", "TourID", u"TourNo", u"Name"},
    {"GroupConfigDelete", "QueryGroupList", u"GroupList", u"Group", "GroupID", u"GroupNo", u"GroupName"}};

/// Null when there is no such kind.
const KindNames* namesOf(TwConfigKind kind)
{
    return size_t(kind) < std::size(kindNames) ? &kindNames[size_t(kind)] : nullptr;
}

Answer<QString> createConfig(SessionRequest& request, QStringView idName)
{
    const Answer<XmlElement> answer = askWall(request);
    if (!answer)
        return answer.result;
    FieldReader fields(*answer);
    const QString id = fields.text(idName);
    return fields.answer(id);
}

/// The steps of a tour, as the platform asks for them.
XmlElement stepsOf(const TW_TOUR_CONFIG& tour)
{
    XmlElement document{u"response"_s, {}, {{u"command"_s, u"TourModifyQuery"_s}}, {}};
    document.add(u"result"_s, u"Success!"_s).setAttribute(u"code"_s, u"0"_s);
    document.add(u"TourID"_s, tour.TourID);
    document.add(u"TourNo"_s, QString::number(tour.TourNo));
    document.add(u"Steps"_s, QString::number(tour.StepList.size()));
    document.add(u"AutoJump"_s, QString::number(int(tour.AutoJump)));
    XmlElement& list = document.add(u"StepList"_s);
    int number = 0;
    for (const TW_TOUR_STEP& step : tour.StepList) {
        const QString camera = step.EncoderGUID.isEmpty() ? noCamera : step.EncoderGUID;
        list.add(u"step"_s).attributes = {{u"No"_s, QString::number(++number)},
                                          {u"Inter"_s, QString::number(step.Inter)},
                                          {u"Encoder"_s, camera}};
    }
    return document;
}

/// A question that the server asks back while this lives.
struct ExpectedQuestion
{
    ExpectedQuestion(CCmuSession& session, const QString& subject) : session(session), question{subject}
    {
        session.expect(question);
    }
    ~ExpectedQuestion() { session.forget(question); }

    CCmuSession& session;
    ServerQuestion question;
};

/// The result of a request that hands the server's own code on.
KestriloResult codeOf(SessionRequest& request)
{
    const Answer<QByteArray> body = request.fetch();
    const Answer<XmlElement> answer = body ? readAnswer(*body) : body.result;
    return answer ? resultCode(*answer) : answer.result;
}

/// A command to one window of a display.
QueryText windowQuery(LibInstance& instance, const QString& Displayid, int MonitorNo, int WindowNo)
{
    QueryText query = deviceQuery(instance, noGateway);
    query.add("PUID", deviceOf(Displayid)).add("Displayid", Displayid);
    query.add("MonitorNo", MonitorNo).add("WindowNo", WindowNo);
    return query;
}

KestriloResult commandWindow(LibInstance& instance, QByteArrayView command, const QueryText& query)
{
    return commandDevice(instance, command, query, KestriloResult::Failed);
}

KestriloResult commandMatrix(LibInstance& instance, QByteArrayView command, const QueryText& query)
{
    return commandDevice(instance, command, query, KestriloResult::NoAnswer);
}
} // namespace

Answer<QString> GetTVID(LibInstance& instance, const QString& DomainID, const QString& AreaID,
                        const QString& Name)
{
    return createConfig(SessionRequest(instance, "TWConfig")
                            .add("AreaID", AreaID)
                            .add("DomainID", DomainID)
                            .add("Name", Name),
                        u"TVID");
}

Answer<QString> GetTourID(LibInstance& instance, const QString& DomainID, const QString& AreaID,
                          const QString& Name, int TourNo, bool AutoJump)
{
    return createConfig(SessionRequest(instance, "TWTourConfig")
                            .add("AreaID", AreaID)
                            .add("DomainID", DomainID)
                            .add("Name", Name)
                            .add("TourNo", TourNo)
                            .add("AutoJump", AutoJump),
                        u"TourID");
}

Answer<QString> GetGroupID(LibInstance& instance, const QString& DomainID, const QString& AreaID,
                           const QString& Name, int GroupNo)
{
    return createConfig(SessionRequest(instance, "TWGroupConfig")
                            .add("AreaID", AreaID)
                            .add("DomainID", DomainID)
                            .add("Name", Name)
                            .add("GroupNo", GroupNo),
                        u"GroupID");
}

KestriloResult DeleteConfig(LibInstance& instance, TwConfigKind kind, const QString& id)
{
    const KindNames* names = namesOf(kind);
    return names ? tellWall(SessionRequest(instance, names->remove).add(names->id, id))
                 : KestriloResult::Failed;
}

KestriloResult TourConfigSet(LibInstance& instance, const TW_TOUR_CONFIG& tour)
{
    Library& library = libraryOf(instance);
    const auto session = library.session();
    if (!session)
        return KestriloResult::Failed;
    ExpectedQuestion expected(*session, tour.TourID); // it may come right behind the answer
    const KestriloResult accepted = tellWall(SessionRequest(instance, "TourConfigModify")
                                                 .add("AreaID", tour.AreaID)
                                                 .add("DomainID", tour.DomainID)
                                                 .add("TourID", tour.TourID)
                                                 .add("Name", tour.Name)
                                                 .add("TourNo", tour.TourNo)
                                                 .add("AutoJump", tour.AutoJump));
    if (accepted != KestriloResult::Ok)
        return accepted;
    const Call call({&library.calls});
    return session->reply(expected.question, writeXmlMessage(stepsOf(tour)), library.timeOut, call.end());
}

Answer<TW_TOUR_CONFIG> QueryTourConfig(LibInstance& instance, const QString& TourID)
{
    const Answer<XmlElement> answer =
        askWall(SessionRequest(instance, "QueryTourConfig").add("TourID", TourID));
    if (!answer)
        return answer.result;
    FieldReader fields(*answer);
    TW_TOUR_CONFIG tour;
    // Servers need not repeat what only names the tour.
    tour.DomainID = answer->childText(u"DomainID");
    tour.AreaID = answer->childText(u"AreaID");
    tour.Name = answer->childText(u"Name");
    tour.TourID = fields.text(u"TourID");
    tour.TourNo = fields.number(u"TourNo");
    tour.AutoJump = fields.text(u"AutoJump") == "1"_L1;
    for (const XmlElement* element : fields.list(u"StepList", u"step", fields.number(u"Steps"))) {
        FieldReader step(*element);
        QString camera = step.attribute(u"EncoderGUID");
        tour.StepList.push_back({step.attributeNumber(u"Inter"), step.attribute(u"DomainID"),
                                 camera == noCamera ? QString() : camera, step.attribute(u"EncoderName")});
        if (!step.ok())
            return KestriloResult::UnreadableAnswer;
    }
    return fields.answer(std::move(tour));
}

Answer<std::vector<TW_LIST_ITEM>> QueryList(LibInstance& instance, TwConfigKind kind, const QString& DomainID,
                                            const QString& AreaID)
{
    const KindNames* names = namesOf(kind);
    if (!names)
        return KestriloResult::Failed;
    const Answer<XmlElement> answer = askWall(
        SessionRequest(instance, names->list).add("AreaID", AreaID).add("DomainID", DomainID).addUser());
    if (!answer)
        return answer.result;
    FieldReader fields(*answer);
    const bool isNumbered = answer->find(names->number);
    std::vector<TW_LIST_ITEM> items;
    for (const XmlElement* element : fields.list(names->listElement, names->item)) {
        FieldReader row(*element);
        TW_LIST_ITEM& item = items.emplace_back();
        item.Name = row.childText(names->name);
        item.ID = row.childText(QString::fromLatin1(names->id));
        if (isNumbered)
            item.No = row.childText(names->number);
        if (kind == TwConfigKind::Group) {
            item.TVID = row.childText(u"TVID");
            item.TVName = row.childText(u"Name");
            item.MonitorCount = row.childNumber(u"MonitorCount");
        }
        if (!row.ok())
            return KestriloResult::UnreadableAnswer;
    }
    return fields.answer(std::move(items));
}

Answer<TW_WALL_CONFIG> QueryTWConfig(LibInstance& instance, const QString& TVID)
{
    const Answer<XmlElement> answer = askWall(SessionRequest(instance, "QueryTWConfig").add("TVID", TVID));
    if (!answer)
        return answer.result;
    FieldReader fields(*answer);
    if (fields.text(u"TVID") != TVID)
        return fields.ok() ? KestriloResult::Failed : KestriloResult::UnreadableAnswer;
    TW_WALL_CONFIG wall{fields.number(u"SplitX"), fields.number(u"SplitY"), {}};
    for (const XmlElement* element :
         fields.list(u"MonitorList", u"Monitor", fields.number(u"MonitorCount"))) {
        FieldReader row(*element);
        TW_MONITOR_INFO monitor{row.attributeNumber(u"No"),
                                row.childNumber(u"Index"),
                                row.childNumber(u"Left"),
                                row.childNumber(u"Top"),
                                row.childNumber(u"Right"),
                                row.childNumber(u"Bottom"),
                                {},
                                row.childText(u"DisplayGUID")};
        if (monitor.DisplayGUID == "NULL"_L1)
            monitor.DisplayGUID.clear();
        else
            monitor.DisplayName = row.childText(u"DisplayName");
        if (!row.ok())
            return KestriloResult::UnreadableAnswer;
        wall.Monitors.push_back(std::move(monitor));
    }
    return fields.answer(std::move(wall));
}

Answer<std::vector<TW_GROUP_STEP>> QueryGroupConfig(LibInstance& instance, const QString& GroupID)
{
    const Answer<XmlElement> answer =
        askWall(SessionRequest(instance, "QueryGroupConfig").add("GroupID", GroupID));
    if (!answer)
        return answer.result;
    FieldReader fields(*answer);
    std::vector<TW_GROUP_STEP> steps;
    for (const XmlElement* element : fields.list(u"parameters", u"Step")) {
        FieldReader step(*element);
        steps.push_back({step.attributeNumber(u"Inter"), step.attribute(u"StepID")});
        if (!step.ok())
            return KestriloResult::UnreadableAnswer;
    }
    return fields.answer(std::move(steps));
}

Answer<std::vector<TW_GROUP_MONITOR>> QueryGroupStepInfo(LibInstance& instance, const QString& StepID)
{
    const Answer<XmlElement> answer =
        askWall(SessionRequest(instance, "QueryGroupStepInfo").add("StepID", StepID));
    if (!answer)
        return answer.result;
    FieldReader fields(*answer);
    std::vector<TW_GROUP_MONITOR> monitors;
    // Servers call the monitors of a step by different names.
    for (const XmlElement* element : fields.list(u"MonitorList", {})) {
        FieldReader row(*element);
        TW_GROUP_MONITOR monitor{row.attributeNumber(u"MonitorNo"), row.attribute(u"WndModeID"), {}};
        for (const XmlElement& child : element->children) {
            if (child.name != "Wnd"_L1)
                continue;
            FieldReader window(child);
            const QString camera = window.attribute(u"EncoderGUID");
            monitor.Windows.push_back(
                {window.attributeNumber(u"WndNo"), domainOf(camera), camera, window.attribute(u"GUName")});
            if (!window.ok())
                return KestriloResult::UnreadableAnswer;
        }
        if (!row.ok())
            return KestriloResult::UnreadableAnswer;
        monitors.push_back(std::move(monitor));
    }
    return fields.answer(std::move(monitors));
}

Answer<std::vector<TW_WND_MODE>> QuerySepScreenMode(LibInstance& instance)
{
    const Answer<XmlElement> answer = askWall(SessionRequest(instance, "QueryWndModeInfoList").addUser());
    if (!answer)
        return answer.result;
    FieldReader fields(*answer);
    std::vector<TW_WND_MODE> modes;
    for (const XmlElement* element : fields.list(u"parameters", u"WndMode")) {
        FieldReader mode(*element);
        modes.push_back(
            {mode.attribute(u"WndModeID"), mode.attribute(u"WndModeNo"), mode.attribute(u"WndModeName")});
        if (!mode.ok())
            return KestriloResult::UnreadableAnswer;
    }
    return fields.answer(std::move(modes));
}

Answer<std::vector<TW_WND_RECT>> QuerySepScreenInfo(LibInstance& instance, const QString& WndModeID)
{
    const Answer<XmlElement> answer =
        askWall(SessionRequest(instance, "QueryWndModeInfo").add("WndModeID", WndModeID));
    if (!answer)
        return answer.result;
    FieldReader fields(*answer);
    if (fields.text(u"WndModeID") != WndModeID)
        return fields.ok() ? KestriloResult::Failed : KestriloResult::UnreadableAnswer;
    std::vector<TW_WND_RECT> windows;
    for (const XmlElement* element : fields.list(u"WndList", u"Wnd", fields.number(u"WndCount"))) {
        FieldReader window(*element);
        windows.push_back({window.childNumber(u"Left"), window.childNumber(u"Top"),
                           window.childNumber(u"Right"), window.childNumber(u"Bottom")});
        if (!window.ok())
            return KestriloResult::UnreadableAnswer;
    }
    return fields.answer(std::move(windows));
}

KestriloResult SetDisGuidSepMode(LibInstance& instance, const QString& Displayid, const QString& WndModeID)
{
    QueryText query = deviceQuery(instance, u"NULL"_s);
    query.add("CSGPORT", 0).add("PUID", deviceOf(Displayid));
    query.add("Displayid", Displayid).add("WndModeID", WndModeID);
    return commandDevice(instance, "SetDisGuidSepMode", query, KestriloResult::NoAnswer);
}

KestriloResult StepRun(LibInstance& instance, const QString& TVID, const QString& EncoderGUID,
                       const QString& DisplayGUID, const QString& WndModeID, int WindowNo)
{
    // The request may be answered for other cameras first.
    KestriloResult result = KestriloResult::UnreadableAnswer;
    const auto isForCamera = [&result, &EncoderGUID](const QByteArray& body) {
        const Answer<XmlElement> answer = readAnswer(body);
        const XmlElement* verdict = answer ? answer->find(u"result") : nullptr;
        if (!verdict)
            return true; // whoever it is for
        FieldReader fields(*verdict);
        const bool isOurs = fields.attribute(u"encode_guid") == EncoderGUID;
        if (isOurs && fields.ok())
            result = resultCode(*answer);
        return isOurs || !fields.ok();
    };
    const KestriloResult answered = SessionRequest(instance, "TWPlay")
                                        .addUser()
                                        .add("TVID", TVID)
                                        .add("EncoderGUID", EncoderGUID)
                                        .add("DisplayGUID", DisplayGUID)
                                        .add("WndModeID", WndModeID)
                                        .add("WindowNo", WindowNo)
                                        .add("DomainID", domainOf(EncoderGUID))
                                        .until(isForCamera)
                                        .fetch()
                                        .result;
    return answered == KestriloResult::Ok ? result : answered;
}

KestriloResult TourRun(LibInstance& instance, const QString& TourID, const QString& TVID,
                       const QString& DisplayGUID, const QString& WndModeID, int WindowNo)
{
    return codeOf(SessionRequest(instance, "TWPlayTour")
                      .addUser()
                      .add("TourID", TourID)
                      .add("TVID", TVID)
                      .add("DisplayGUID", DisplayGUID)
                      .add("WndModeID", WndModeID)
                      .add("WindowNo", WindowNo));
}

KestriloResult CHRunStop(LibInstance& instance, const QString& TVID, const QString& DisplayGUID,
                         const QString& DecoderGUID, int MonitorNo, int WindowNo)
{
    return codeOf(SessionRequest(instance, "TWCHStop")
                      .add("TVID", TVID)
                      .add("DisplayGUID", DisplayGUID)
                      .add("DecoderGUID", DecoderGUID)
                      .add("MonitorNo", MonitorNo)
                      .add("WindowNo", WindowNo));
}

KestriloResult TourRunAllStop(LibInstance& instance, const QString& TourID)
{
    return tellWall(SessionRequest(instance, "TWStopTourRun").add("TourID", TourID));
}

KestriloResult GroupRun(LibInstance& instance, GroupAction action, const QString& GroupID,
                        const QString& TVID)
{
    static constexpr const char* commands[] = {"TWStopGroupRun", "TWPlayGroup", "TWGroupPause",
                                               "TWGroupReplay"};
    if (size_t(action) >= std::size(commands))
        return KestriloResult::Failed;
    return tellWall(SessionRequest(instance, commands[size_t(action)])
                        .addUser()
                        .add("GroupID", GroupID)
                        .add("TVID", TVID));
}

Answer<bool> QueryRunStatus(LibInstance& instance, TwConfigKind kind, const QString& id, const QString& TVID)
{
    if (kind != TwConfigKind::Tour && kind != TwConfigKind::Group)
        return KestriloResult::Failed;
    const char* command = kind == TwConfigKind::Tour ? "TWQueryTourState" : "TWQueryGroupState";
    const Answer<QByteArray> body =
        SessionRequest(instance, command).add(namesOf(kind)->id, id).add("TVID", TVID).fetch();
    const Answer<XmlElement> answer = body ? readAnswer(*body) : body.result;
    if (!answer)
        return answer.result;
    const auto code = verdictCode(*answer);
    if (!code)
        return KestriloResult::UnreadableAnswer;
    // 0 runs, 1 stands still; any other is a refusal.
    const auto state = leadingNumber(*code);
    if (state != 0 && state != 1)
        return KestriloResult::Failed;
    return state == 0;
}

KestriloResult TvDisStop(LibInstance& instance, const QString& Displayid, int MonitorNo, int WindowNo)
{
    return commandWindow(instance, "TVStop", windowQuery(instance, Displayid, MonitorNo, WindowNo));
}

KestriloResult TWWindowIsFull(LibInstance& instance, TwWindowSize size, const QString& Displayid,
                              int MonitorNo, int WindowNo)
{
    const char* command = size == TwWindowSize::Full      ? "TW_WINDOWFULL"
                          : size == TwWindowSize::Restore ? "TW_WINDOWRESTORE"
                          : size == TwWindowSize::Expand  ? "TW_EXPAND"
                                                          : "TW_EXPANDRESTORE";
    return commandWindow(instance, command, windowQuery(instance, Displayid, MonitorNo, WindowNo));
}

KestriloResult TWAudioPlay(LibInstance& instance, int AudioFlag, const QString& Displayid, int MonitorNo,
                           int WindowNo)
{
    return commandWindow(instance, "TW_AUDIOPLAY",
                         windowQuery(instance, Displayid, MonitorNo, WindowNo).add("AudioFlag", AudioFlag));
}

KestriloResult TWWindowLock(LibInstance& instance, int Flag, const QString& Displayid, int MonitorNo,
                            int WindowNo)
{
    return commandWindow(instance, "TW_LOCK",
                         windowQuery(instance, Displayid, MonitorNo, WindowNo).add("Flag", Flag));
}

KestriloResult TWDefaultConnect(LibInstance& instance, const QString& DecoderGuid, const QString& Displayid,
                                int MonitorNo, int WindowNo)
{
    QueryText query = deviceQuery(instance, noGateway);
    query.add("PUID", deviceOf(Displayid)).add("DecoderGuid", DecoderGuid).add("Displayid", Displayid);
    query.add("MonitorNo", MonitorNo).add("WindowNo", WindowNo);
    return commandWindow(instance, "TW_DEFCONNECT", query);
}

Answer<TW_WINDOW_STATE> GetTWWindowState(LibInstance& instance, const QString& PUID, const QString& Displayid,
                                         int WindowNo)
{
    QueryText query = deviceQuery(instance, noGateway);
    query.add("PUID", PUID).add("Displayid", Displayid).add("WindowNo", WindowNo);
    const Answer<DeviceAnswer> sent = exchangeWithDevice(instance, "GET", "TW_GETINFO", query);
    if (!sent)
        return sent.result == KestriloResult::SendFailed ? KestriloResult::Failed : sent.result;
    const Answer<XmlElement> answer = readAnswer(sent->body);
    const KestriloResult result = answer ? resultCode(*answer) : answer.result;
    if (result != KestriloResult::Ok)
        return result == KestriloResult::UnreadableAnswer ? result : KestriloResult::Failed;
    FieldReader fields(*answer);
    TW_WINDOW_STATE window{fields.text(u"WndModeID"), {}};
    for (const XmlElement* element : fields.list(u"CHList", u"CH", fields.number(u"CHNUM"))) {
        FieldReader row(*element);
        TW_WINDOW_INFO& channel = window.Channels.emplace_back();
        channel.lock = row.childNumber(u"lock");
        channel.audioopen = row.childNumber(u"audioopen");
        channel.fullscreen = row.childNumber(u"fullscreen");
        channel.switchtype = row.childNumber(u"switchtype");
        channel.state = row.childNumber(u"state");
        channel.encodername = row.childText(u"encodername");
        channel.expand = leadingNumber(element->childText(u"Expand")).value_or(0);
        if (!row.ok())
            return KestriloResult::UnreadableAnswer;
    }
    return fields.answer(std::move(window));
}

KestriloResult MatrixStepRun(LibInstance& instance, const QString& PUID, int CameraNo, int MonitorNo,
                             const QString& GUID)
{
    const DeviceId output(GUID);
    QueryText query = deviceQuery(instance, noGateway);
    query.add("PUID", PUID).add("videoId", output.channelNumber()).add("CameraNo", CameraNo);
    query.add("MonitorNo", MonitorNo).add("GUID", GUID).add("guType", output.channelKind());
    return commandMatrix(instance, "MatrixStepStart", query);
}

KestriloResult MatrixTourRun(LibInstance& instance, const QString& PUID, int MonitorNo, int TourNo,
                             const QString& GUID)
{
    const DeviceId output(GUID);
    QueryText query = deviceQuery(instance, noGateway);
    query.add("PUID", PUID).add("videoId", output.channelNumber()).add("MonitorNo", MonitorNo);
    query.add("TourNo", TourNo).add("GUID", GUID).add("guType", output.channelKind());
    return commandMatrix(instance, "MatrixTourStart", query);
}

KestriloResult MatrixGroupRun(LibInstance& instance, const QString& PUID, int GroupNo, const QString& GUID)
{
    const DeviceId output(GUID);
    QueryText query = deviceQuery(instance, noGateway);
    query.add("PUID", PUID).add("videoId", output.channelNumber()).add("GroupNo", GroupNo);
    query.add("guType", output.channelKind());
    return commandMatrix(instance, "MatrixGroupStart", query);
}
