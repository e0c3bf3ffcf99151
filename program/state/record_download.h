#pragma once

#include <QTimer>

#include "program/state/record_search.h"
#include "support/player/vxplay.h"

/// Saves a span of a channel's recordings, in as many files as the size limit asks for. GUI thread.
class RecordDownload : public QObject
{
    Q_OBJECT

public:
    explicit RecordDownload(LibInstance& library);
    /// Ends it; what was written is kept.
    ~RecordDownload() override;

    struct Order
    {
        VideoRequest channel;
        RecordPlace place;
        QDateTime from;
        QDateTime to;
        int limit = 50;    ///< of a file, in MB, at least 1
        QString path;      ///< without the time and extension that each file's name gets
        QString extension; ///< without its dot
        VxPlayFileType type = VxPlayFileType::H264;
    };
    /// Ends the one before. False for an order that makes no sense.
    bool start(const Order& order);
    void stop();
    bool isRunning() const { return progress != nullptr; }
    int percent() const;

    enum class End
    {
        Complete,
        Stopped,
        Nothing,    ///< the span holds no recording
        NotWritten, ///< the disk is full, or the folder cannot be written
        Failed      ///< see the VodResult
    };

signals:
    void progressed(int percent);
    /// Once for each start; the files are complete. Error: in the system's words, when they could not be
    /// written.
    void ended(End how, VodResult result, const QString& error);

private:
    struct Progress;
    void look();

    LibInstance& library;
    std::shared_ptr<Progress> progress; ///< shared with the stream
    VodHandle stream;
    QTimer looking;
    int told = 0;
};
