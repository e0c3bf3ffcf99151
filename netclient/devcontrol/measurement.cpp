#include "netclient/devcontrol/measurement.h"

#include "netclient/devcontrol/parameter_request.h"

using namespace Qt::StringLiterals;

namespace {
Answer<XmlElement> ask(LibInstance& instance, const VideoRequest& channel, QByteArrayView command,
                       const QueryText& values)
{
    const Answer<XmlElement> answer = askInTurn(instance, withNullGateway(channel), command, values);
    return answer.result == KestriloResult::NoDeviceAnswer ? KestriloResult::NoAnswer : answer;
}

QueryText named(const VideoRequest& channel)
{
    return QueryText().add("PUID", channel.PUID.text()).add("GUID", channel.GUID.text());
}

QueryText numbered(const VideoRequest& channel)
{
    return QueryText().add("PUID", channel.PUID.text()).add("videoId", channel.GUID.channelNumber());
}

/// Has a device measure; whatever it answers means that it does.
KestriloResult measure(LibInstance& instance, const VideoRequest& channel)
{
    const Answer<DeviceAnswer> answer = inTurn(instance, channel, [&] {
        return queryDevice(instance, withNullGateway(channel), "GetLatestRemoteMeasure", named(channel));
    });
    if (answer.result == KestriloResult::NoDeviceAnswer)
        return KestriloResult::NoAnswer;
    return answer.result == KestriloResult::SendFailed ? KestriloResult::Failed : answer.result;
}

/// Items of a text, each closed by a semicolon; between two of them may stand further characters.
QStringList readItems(const QString& text, int between)
{
    QStringList items;
    qsizetype start = 0;
    for (qsizetype end = text.indexOf(u';'); end >= 0; end = text.indexOf(u';', start)) {
        items.append(text.mid(start, end - start));
        start = end + 1 + between;
    }
    return items;
}

QString visitText(int state)
{
    const QString texts[] = {u"正常巡更"_s, u"提前巡更"_s, u"延后巡更"_s, u"非法巡更"_s, u"漏巡"_s};
    return state >= 0 && state < int(std::size(texts)) ? texts[state] : QString();
}

QString pointText(const QString& state)
{
    if (state == "5"_L1)
        return u"无巡更"_s;
    if (state == "6"_L1)
        return u"已巡更"_s;
    return state == "7"_L1 ? u"待巡更"_s : state;
}

QString logText(int channel, int alarmType)
{
    const QString channels[] = {u"第一通道"_s, u"第二通道"_s, u"第三通道"_s, u"第四通道"_s};
    const std::pair<int, QString> alarms[] = {{1, u":发生I/0告警"_s},
                                              {2, u":发生视频丢失告警"_s},
                                              {3, u":发生视频移动告警"_s},
                                              {11, u":发生巡更告警"_s}};
    const auto alarm = std::ranges::find(alarms, alarmType, &std::pair<int, QString>::first);
    if (alarm == std::end(alarms))
        return {};
    const bool isNamed = channel >= 1 && channel <= int(std::size(channels));
    return (isNamed ? channels[channel - 1] : QString()) + alarm->second;
}
} // namespace

KestriloResult GetLatestRemoteMeasure(LibInstance& instance, const VideoRequest& channel)
{
    return measure(instance, channel);
}

KestriloResult GetLatestRemoteSemaphore(LibInstance& instance, const VideoRequest& channel)
{
    return measure(instance, channel);
}

KestriloResult OperateRemoteControlDevice(LibInstance& instance, const VideoRequest& channel, int bState)
{
    const Answer<XmlElement> answer =
        ask(instance, channel, "OperateRemoteControl", named(channel).add("bState", bState));
    if (!answer)
        return answer.result;
    return verdict(*answer) == KestriloResult::Ok ? KestriloResult::Ok : KestriloResult::Failed;
}

Answer<std::vector<ScoutNote_t>> QueryScoutNodes(LibInstance& instance, const VideoRequest& channel,
                                                 const QString& queryDate)
{
    const Answer<XmlElement> answer =
        ask(instance, channel, "GetScoutNotes",
            numbered(channel).add("queryDate", queryDate).add("guType", channel.GUID.channelKind()));
    if (!answer)
        return answer.result;
    const XmlElement* content = answer->find(u"content");
    if (!content)
        return KestriloResult::Failed;
    std::vector<ScoutNote_t> notes;
    for (const QString& item : readItems(content->text, 1)) {
        int state = -1;
        readValue(item.mid(40), state, NumberRule::Lenient);
        notes.push_back({channel.GUName, visitText(state), item.mid(0, 19), item.mid(20, 19)});
    }
    return notes;
}

Answer<std::vector<PuLogEntry_t>> QueryPuAlarmInfo(LibInstance& instance, const VideoRequest& channel,
                                                   const QString& start, const QString& end, int s_num,
                                                   int e_num)
{
    constexpr size_t most = 64;
    constexpr int alarms = 2;
    QueryText values = numbered(channel);
    values.add("startLogDate", start).add("endLogDate", end).add("s_num", s_num).add("e_num", e_num);
    values.add("guType", channel.GUID.channelKind()).add("logType", alarms);
    const Answer<XmlElement> answer = ask(instance, channel, "GetPuLog", values);
    if (!answer)
        return answer.result;
    const XmlElement* list = answer->find(u"parameters");
    if (!list)
        return KestriloResult::Failed;
    std::vector<PuLogEntry_t> entries;
    for (const XmlElement& line : list->children) {
        if (line.name == "logInfo"_L1 && entries.size() < most) {
            entries.push_back({line.childText(u"log_time"), logText(line.childText(u"channel").toInt(),
                                                                    line.childText(u"alarmType").toInt())});
        }
    }
    return entries;
}

Answer<std::vector<PatrolState_t>> QueryScoutStates(LibInstance& instance, const VideoRequest& channel,
                                                    int nSelected)
{
    constexpr size_t most = 32;
    const Answer<XmlElement> answer =
        ask(instance, channel, "GetPatrolStatus",
            numbered(channel).add("nSelected", nSelected).add("guType", channel.GUID.channelKind()));
    if (!answer)
        return answer.result;
    std::vector<PatrolState_t> points;
    const XmlElement* content = answer->find(u"content");
    for (const QString& item : readItems(content ? content->text : QString(), 0)) {
        if (item.size() >= 3 && points.size() < most) {
            points.push_back({item.mid(3, 19), item.mid(23, 19), pointText(item.mid(43, 1)), item.mid(45, 20),
                              channel.PUID.text() + u'2' + item.left(2)});
        }
    }
    return points;
}
