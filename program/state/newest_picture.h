#pragma once

#include <QImage>

#include "program/state/record_search.h"

/// The newest snapshot of a channel on its storage server, and each one that comes after it. What comes too
/// late, for a channel that was left, is dropped.
class NewestPicture : public QObject
{
    Q_OBJECT

public:
    explicit NewestPicture(LibInstance& library) : library(library), search(library) {}
    ~NewestPicture() override { close(); }

    /// Leaves the channel before, and asks for the newest picture.
    void open(const VideoRequest& channel);
    void close();
    /// Asks for the picture after the last one, or once more for what could not be had. Does nothing while it
    /// waits for an answer.
    void askNext();

signals:
    void arrived(const QImage& picture, const QDateTime& taken);
    /// There is none after the last one.
    void nothingNew();
    void failed(quint32 text);

private:
    void ask();
    void end(VodResult result);

    LibInstance& library;
    RecordSearch search; ///< for the storage server
    VideoRequest channel;
    RecordPlace server;
    VodPicture last;
    VodHandle session;
    std::shared_ptr<bool> wanted; ///< alive while the session's answers are
    bool hasArrived = false;      ///< in this session
};
