#pragma once

#include <unordered_set>

#include "program/state/picture_pages.h"
#include "program/state/record_search.h"

/// The snapshots of a channel of one day, which are fetched into a folder of their own: the first one of
/// every page before all others, and nothing that lies there already.
class PictureDay : public QObject
{
    Q_OBJECT

public:
    explicit PictureDay(LibInstance& library) : library(library) {}
    ~PictureDay() override { close(); }

    /// Leaves the day before.
    void open(VideoRequest channel, VodServerEntry server, QDate day);
    void close();

    const VideoRequest& channel() const { return request; }
    const VodServerEntry& server() const { return source; }
    QDate date() const { return day; }
    /// Where the pictures lie, by their names.
    const QString& folder() const { return place; }
    /// In the order of their times.
    const std::vector<DayPicture>& pictures() const { return all; }
    bool isReady(const DayPicture& picture) const { return ready.contains(picture.name()); }
    /// These are wanted before the others.
    void fetch(std::span<const DayPicture> first);

signals:
    /// The day's pictures are known, perhaps none.
    void listed();
    void arrived(const QString& name);
    /// Nothing more comes by itself. What the server has lost, or could not send, is not there.
    void ended();
    void failed(quint32 text);

private:
    struct Listing
    {
        VodResult result = VodResult::Ok;
        std::vector<DayPicture> pictures;
        std::unordered_set<QString> ready;
    };
    static Listing list(const VodServer& server, const DeviceId& channel, QDate day, const QString& folder,
                        const WakeEvent& stop);
    void take(Listing listing);
    enum class Extent
    {
        Page,
        Day
    };
    VodHandle transfer(std::vector<VodPicture> pictures, Extent extent);
    VodPicture pictureOf(const DayPicture& picture) const;

    LibInstance& library;
    VideoRequest request;
    VodServerEntry source;
    QDate day;
    QString place;
    std::vector<DayPicture> all;
    std::unordered_set<QString> ready;

    BackgroundRequest listing;
    std::shared_ptr<WakeEvent> stop; ///< ends the question for the list
    std::shared_ptr<bool> wanted;    ///< alive while the transfers' answers are
    VodHandle dayTransfer;
    VodHandle pageTransfer;
};

/// Removes the oldest days until all pictures take no more than so many bytes. One day's folder stays in any
/// case.
void LimitPictureCache(const QString& folder, qint64 mostBytes, const QString& kept);
