#include "netclient/session/video.h"

#include "netclient/session/live_stream.h"
#include "netclient/session/request.h"

using namespace Qt::StringLiterals;

bool isNoServer(const QString& address)
{
    return address.isEmpty() || address == "NULL"_L1;
}

bool MediaRoute::isEmpty() const
{
    return isNoServer(MDUIP0) && isNoServer(MDUIP1);
}

Answer<MediaRoute> queryRoute(LibInstance& instance, const VideoRequest& request, Calls* owner)
{
    SessionRequest question(instance, "RealVideoStartReq");
    question.addUser().add("PUID", request.PUID).add("GUID", request.GUID);
    question.add("CMUIP", question.info().server.address).add("DomainID", request.DomainID);
    const Answer<XmlElement> answer = question.onBehalfOf(owner).ask(KestriloResult::Refused);
    if (!answer)
        return answer.result;

    const auto text = [&answer](QStringView name) { return answer->childText(name); };
    Answer<MediaRoute> route(MediaRoute{text(u"MDUIP0"), text(u"MDUID0"), text(u"MDUPORT0").toInt(),
                                        text(u"SubCMUIP"), text(u"CMUPORT").toInt(), text(u"MDUIP1"),
                                        text(u"MDUID1"), text(u"MDUPORT1").toInt()});
    Library& library = libraryOf(instance);
    const Call call(owner ? std::vector{&library.calls, owner} : std::vector{&library.calls});
    for (QString* address : {&route.value.MDUIP0, &route.value.SubCMUIP, &route.value.MDUIP1}) {
        if (isNoServer(*address))
            continue;
        if (const auto found = resolveHost(*address, Clock::steady() + library.timeOut.load(), call.end()))
            *address = *found;
        else
            route.result = KestriloResult::UnknownAddress;
    }
    return route;
}

MediaOrder makeOrder(const QString& command, const VideoRequest& channel, const MediaRoute& route,
                     const QString& SessionID)
{
    MediaOrder order{command, {}, {}, SessionID, channel};
    if (channel.DomainType == 0) {
        order.server = {route.MDUIP0, quint16(route.MDUPORT0)};
        order.serverId = route.MDUID0;
    } else {
        order.server = {route.MDUIP1, quint16(route.MDUPORT1)};
        order.serverId = route.MDUID1;
    }
    return order;
}

Answer<MediaRoute> QueryPuRealRoute(LibInstance& instance, const VideoRequest& request,
                                    const VideoHandle& stream)
{
    return queryRoute(instance, request, stream ? &stream->calls : nullptr);
}

VideoHandle CreateVideoInstance(LibInstance& instance, const VideoRequest& request,
                                VideoDataCallback callback)
{
    const auto stream = std::make_shared<LiveStream>(instance, request, std::move(callback));
    libraryOf(instance).add(stream);
    return stream;
}

KestriloResult RealVideoPreviewStart(const VideoHandle& stream, const MediaRoute& route)
{
    return stream->start(route);
}

KestriloResult Reconnect(const VideoHandle& stream)
{
    return stream->restart();
}

void CancelVideoInstance(const VideoHandle& stream)
{
    stream->cancel();
}

void RealVideoPreviewStop(const VideoHandle& stream)
{
    stream->stop();
}

bool GetMediaState(const VideoHandle& stream)
{
    return stream->hasData();
}

MediaInfo GetMediaInfo(const VideoHandle& stream)
{
    return stream->info();
}
