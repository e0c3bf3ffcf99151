#pragma once

#include <chrono>

#include <QSet>
#include <QTimer>

#include "demo/central/central.h"
#include "demo/storage/recorded_stream.h"

namespace demo {

/// Lists and streams what storage servers and the recorders in vehicles hold: one list, stream or row of
/// pictures on each connection.
class StorageServer : public MessageServer
{
public:
    StorageServer(const Fleet& fleet, Past& past, const Central& central, Cameras& cameras, Script& script);

    int streamCount() const { return int(streams.size()); }
    /// Ends the connections of all streams, each in the middle of a frame.
    void cut();
    /// Streams stay open, but no frame comes; of one channel or, without a name, of all.
    void stall(const QString& GUID, bool isStalled);
    /// Of each stream; 0: as fast as the client takes it.
    int bytesPerSecond = 0;

protected:
    void received(QTcpSocket* socket, const Message& message) override;
    void closed(QTcpSocket* socket) override { streams.erase(socket); }

private:
    using Clock = std::chrono::steady_clock;
    struct Picture
    {
        const Channel* camera;
        Snapshot snapshot;
    };
    struct Stream
    {
        QString session;
        QString GUID;
        std::unique_ptr<RecordedStream> recording; ///< or:
        std::deque<Picture> pictures;
        std::deque<qint64> jumps; ///< not answered yet
        quint32 number = 0;
        bool isAtEnd = false;
        Clock::time_point nextFrame{}; ///< none before it
    };
    /// What a request is about, once all was checked.
    struct Subject
    {
        int verdict = 0;
        Keeper keeper = Keeper::Storage;
        const Channel* channel = nullptr; ///< null: the whole device
        QString GUID;
        int rights = 0;
    };

    Subject subjectOf(const Values& values) const;
    Answer fileList(const Subject& subject, const Values& values);
    Answer open(QTcpSocket* socket, const Subject& subject, const Values& values);
    Answer openPictures(QTcpSocket* socket, const Subject& subject, const Values& values);
    void sendAll();
    void send(QTcpSocket* socket);
    /// Whether there was anything to send.
    bool sendNext(QTcpSocket* socket, Stream& stream);
    void endOldSessions();

    const Fleet& fleet;
    Past& past;
    const Central& central;
    Cameras& cameras;
    Script& script;
    std::map<QTcpSocket*, Stream> streams;
    QSet<QString> stalled; ///< channels; an empty name: all
    QTimer pace;
};

} // namespace demo
