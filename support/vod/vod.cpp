/*
 * Turns the public calls into requests, each a command with its named values. The file list is
 * fetched on the caller's thread over one connection that is dropped afterwards. The calls that
 * open something hand their request to a VodSession, which works on its own thread and reports
 * through the callbacks. Handles are shared, and letting go of the last one ends the session.
 */
#include "support/vod/vod.h"

#include "support/base/background.h"
#include "support/vod/vod_session.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
QDateTime readTime(const QString& text)
{
    // "2026-03-01:07-30-00" is cut at its only colon and becomes "2026-03-01 07:30:00". Text with
    // no colon or with several gives an invalid time.
    QStringList parts = text.trimmed().split(u':');
    return parts.size() == 2 ? PlatformTime::parse(parts[0] + u' ' + parts[1].replace(u'-', u':'))
                             : QDateTime();
}

/// Whoever lets go of a session last may be a window: it does not wait for the thread.
VodHandle start(VodServer server, VodConnection::Request request, std::optional<QDateTime> position,
                VodCallbacks callbacks)
{
    return {new VodSession(std::move(server), std::move(request), std::move(position), std::move(callbacks)),
            [](VodSession* session) {
                // Ending comes first, so that the thread starts to stop before the background gets
                // to the deletion, which joins it. The last handle may also be let go inside a
                // callback, where a direct deletion would have the thread join itself.
                session->end();
                runInBackground([session] { delete session; });
            }};
}
} // namespace

VodFileList vod_getFileList(const VodServer& server, const DeviceId& id, int type, const QDateTime& start,
                            const QDateTime& end, const WakeEvent& stop)
{
    const VodConnection::Request request{"VodFileListReq",
                                         {{u"Type"_s, QString::number(type)},
                                          {u"StartTime"_s, writeVodTime(start)},
                                          {u"EndTime"_s, writeVodTime(end)}},
                                         false,
                                         id};
    const auto opened = VodConnection::open(server, request, Clock::steady() + 20s, stop);
    VodFileList list{opened.result, {}};
    if (opened.result != VodResult::Ok)
        return list;
    for (const XmlElement& element : opened.answer.children) {
        if (element.name != "File"_L1)
            continue;
        const RecordFileInfo file{readTime(element.childText(u"StartTime")),
                                  readTime(element.childText(u"EndTime")), element.childText(u"Type").toInt(),
                                  element.childText(u"Flag").toInt()};
        // An entry whose times can't be read or run backwards is left out without failing the
        // list; one that starts and ends at the same moment stays.
        if (file.start.isValid() && file.end.isValid() && file.start <= file.end)
            list.files.push_back(file);
    }
    return list;
}

VodHandle vod_openVideo(VodServer server, VodSpan span, const std::optional<QDateTime>& position,
                        VodCallbacks callbacks)
{
    // VodSession knows a stream by this very command, so the name must be the same in both places.
    return start(std::move(server),
                 {"VodOpenReq",
                  {{u"Type"_s, QString::number(span.type)},
                   {u"StartTime"_s, writeVodTime(span.start)},
                   {u"EndTime"_s, writeVodTime(span.end)}},
                  false,
                  span.GUID},
                 position, std::move(callbacks));
}

void vod_play(const VodHandle& session, const QDateTime& position)
{
    session->play(position);
}

VodHandle vod_openPictures(VodServer server, const DeviceId& GUID, std::vector<VodPicture> pictures,
                           VodCallbacks callbacks)
{
    // Picture 2 of a second is asked for as "2026-03-01:07-30-00.2". The session builds the same
    // text from each picture that arrives, to tell whether it was asked for.
    VodConnection::Request request{"VodPictureReq", {}, true, GUID};
    for (const VodPicture& picture : pictures)
        request.values.emplace_back(u"Picture"_s,
                                    writeVodTime(picture.time) + u'.' + QString::number(picture.number));
    return start(std::move(server), std::move(request), {}, std::move(callbacks));
}

VodHandle vod_openNextPicture(VodServer server, const DeviceId& GUID, const VodPicture& after,
                              VodCallbacks callbacks)
{
    // An invalid time leaves the name empty, which asks for the newest picture.
    const QString name =
        after.time.isValid() ? writeVodTime(after.time) + u'.' + QString::number(after.number) : QString();
    return start(std::move(server), {"VodPictureReq", {{u"After"_s, name}}, true, GUID}, {},
                 std::move(callbacks));
}

void vod_destroySession(const VodHandle& session)
{
    // Only ends it: the object lives on until the last handle is gone.
    session->end();
}
