#include "program/state/newest_picture.h"

#include "support/records/media_frame.h"

void NewestPicture::open(const VideoRequest& next)
{
    close();
    channel = next;
    askNext();
}

void NewestPicture::close()
{
    search.cancel();
    wanted.reset();
    if (session)
        vod_destroySession(session);
    session.reset();
    server.reset();
    last = {};
    channel = {};
}

void NewestPicture::askNext()
{
    if (wanted || channel.GUID.isEmpty())
        return;
    if (server)
        return ask();
    wanted = std::make_shared<bool>();
    search.findServers(channel, [this](const RecordSearch::Servers& servers) {
        wanted.reset();
        if (!servers || servers->empty()) {
            emit failed(servers ? 1505 : 1224);
            return;
        }
        server = servers->front();
        ask();
    });
}

void NewestPicture::ask()
{
    wanted = std::make_shared<bool>();
    hasArrived = false;
    const auto tell = [token = std::weak_ptr(wanted)](auto call) {
        callOnGuiThread([token, call] {
            if (!token.expired())
                call();
        });
    };
    VodCallbacks callbacks;
    callbacks.frame = [this, tell](const QByteArray& frame) {
        const auto header = VxFrameHeader::read(frame);
        if (!header || header->type != VxFrameType::Snapshot)
            return true;
        const VodPicture name{PlatformTime::fromMicroseconds(header->time), int(header->number)};
        const QImage picture = QImage::fromData(QByteArrayView(frame).sliced(VxFrameHeader::Size));
        tell([this, name, picture] {
            last = name;
            hasArrived = true;
            if (picture.isNull())
                emit failed(1222);
            else
                emit arrived(picture, name.time);
        });
        return true;
    };
    callbacks.finished = [this, tell](VodResult result) { tell([this, result] { end(result); }); };
    session = vod_openNextPicture(MakeVodServer(library, channel, server), channel.GUID, last, callbacks);
}

void NewestPicture::end(VodResult result)
{
    wanted.reset();
    session.reset();
    if (result != VodResult::Ok) {
        server.reset(); // the channel may have another one by now
        emit failed(failureText(result, true));
    } else if (!hasArrived) {
        emit nothingNew();
    }
}
