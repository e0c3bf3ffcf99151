#include "program/state/picture_day.h"

#include <QDirIterator>

#include "support/base/files.h"
#include "support/base/text.h"
#include "support/records/media_frame.h"

using namespace Qt::StringLiterals;

namespace {
constexpr qint64 mostCached = qint64(2) << 30;

QString cacheFolder()
{
    return Folders::cache() + "/pictures"_L1;
}

QDateTime timeOf(QDate day, QTime time)
{
    return PlatformTime::parse(day.toString(Qt::ISODate) + u' ' + time.toString(u"HH:mm:ss"_s));
}
} // namespace

void PictureDay::open(VideoRequest channel, VodServerEntry server, QDate next)
{
    close();
    request = std::move(channel);
    source = std::move(server);
    day = next;
    place = cacheFolder() + u'/' + safeFileName(request.GUID.text()) + u'/' + day.toString(Qt::ISODate);
    runInBackground([kept = place] { LimitPictureCache(cacheFolder(), mostCached, kept); });
    stop = std::make_shared<WakeEvent>();
    listing.start([vod = MakeVodServer(library, request, source), id = request.GUID, day = day,
                   folder = place, stop = stop] { return list(vod, id, day, folder, *stop); },
                  [this](Listing found) { take(std::move(found)); });
}

void PictureDay::close()
{
    if (stop)
        stop->set();
    listing.cancel();
    wanted.reset();
    for (VodHandle* transfer : {&dayTransfer, &pageTransfer}) {
        if (*transfer)
            vod_destroySession(*transfer);
        transfer->reset();
    }
    all.clear();
    ready.clear();
    request = {};
    source = {};
}

PictureDay::Listing PictureDay::list(const VodServer& server, const DeviceId& channel, QDate day,
                                     const QString& folder, const WakeEvent& stop)
{
    const VodFileList files = vod_getFileList(server, channel, VodType::Pictures, timeOf(day, {0, 0}),
                                              timeOf(day, {23, 59, 59}), stop);
    Listing listing;
    listing.result = files.result;
    for (const RecordFileInfo& file : files.files)
        listing.pictures.push_back({file.start.time(), file.type});
    std::ranges::sort(listing.pictures, {},
                      [](const DayPicture& picture) { return std::pair(picture.time, picture.number); });
    for (const QString& name : QDir(folder).entryList({u"*.jpeg"_s}, QDir::Files))
        listing.ready.insert(name);
    return listing;
}

void PictureDay::take(Listing found)
{
    if (found.result != VodResult::Ok) {
        emit failed(failureText(found.result, true));
        return;
    }
    all = std::move(found.pictures);
    ready = std::move(found.ready);
    emit listed();

    // Two times through: pages open with their first picture.
    std::vector<VodPicture> missing;
    for (const bool firsts : {true, false}) {
        for (size_t i = 0; i < all.size(); ++i) {
            if ((i % PicturePages::PageSize == 0) == firsts && !isReady(all[i]))
                missing.push_back(pictureOf(all[i]));
        }
    }
    if (!missing.empty())
        dayTransfer = transfer(std::move(missing), Extent::Day);
}

void PictureDay::fetch(std::span<const DayPicture> first)
{
    std::vector<VodPicture> missing;
    for (const DayPicture& picture : first) {
        if (!isReady(picture))
            missing.push_back(pictureOf(picture));
    }
    if (pageTransfer)
        vod_destroySession(pageTransfer);
    pageTransfer = missing.empty() ? nullptr : transfer(std::move(missing), Extent::Page);
}

VodPicture PictureDay::pictureOf(const DayPicture& picture) const
{
    return {timeOf(day, picture.time), picture.number};
}

VodHandle PictureDay::transfer(std::vector<VodPicture> pictures, Extent extent)
{
    if (!wanted)
        wanted = std::make_shared<bool>();
    const auto tell = [token = std::weak_ptr(wanted)](auto call) {
        callOnGuiThread([token, call] {
            if (!token.expired())
                call();
        });
    };
    VodCallbacks callbacks;
    callbacks.frame = [this, tell, folder = place,
                       hasFailed = std::make_shared<bool>()](const QByteArray& frame) {
        const auto header = VxFrameHeader::read(frame);
        if (!header || header->type != VxFrameType::Snapshot)
            return true;
        const DayPicture picture{PlatformTime::fromMicroseconds(header->time).time(), int(header->number)};
        const QString name = picture.name();
        if (QDir().mkpath(folder) && writeFile(folder + u'/' + name, frame.sliced(VxFrameHeader::Size))) {
            tell([this, name] {
                if (ready.insert(name).second)
                    emit arrived(name);
            });
        } else if (!std::exchange(*hasFailed, true)) {
            tell([this] { emit failed(1506); });
        }
        return true;
    };
    callbacks.finished = [this, tell, extent](VodResult result) {
        if (result != VodResult::Ok)
            tell([this, result] { emit failed(failureText(result, true)); });
        if (extent == Extent::Day)
            tell([this] { emit ended(); });
    };
    return vod_openPictures(MakeVodServer(library, request, source), request.GUID, std::move(pictures),
                            callbacks);
}

void LimitPictureCache(const QString& folder, qint64 mostBytes, const QString& kept)
{
    struct Day
    {
        QString date;
        QString path;
        qint64 bytes = 0;
    };
    std::vector<Day> days;
    qint64 bytes = 0;
    for (const QFileInfo& channel : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        for (const QFileInfo& day :
             QDir(channel.filePath()).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
            days.push_back({day.fileName(), day.filePath()});
            QDirIterator files(day.filePath(), QDir::Files);
            while (files.hasNext())
                days.back().bytes += files.nextFileInfo().size();
            bytes += days.back().bytes;
        }
    }
    std::ranges::sort(days, {}, &Day::date);
    for (const Day& day : days) {
        if (bytes > mostBytes && day.path != kept && QDir(day.path).removeRecursively())
            bytes -= day.bytes;
    }
}
