#pragma once

#include <chrono>

#include <QTimer>
#include <QUdpSocket>

#include "demo/central/central.h"
#include "demo/media/live_cameras.h"

namespace demo {

/// Sets streams and talks up on its signalling port and sends their frames from its media port.
class MediaServer : public MessageServer
{
public:
    MediaServer(const Fleet& fleet, const Central& central, LiveCameras& cameras, Script& script,
                const Ports& ports);
    ~MediaServer() override;

    bool listen();
    void close();

    int streamCount() const { return int(streams.size()); }
    /// Ends every stream the way the server does.
    void endStreams();
    /// Closes the media connections, each in the middle of a frame.
    void cutStreams();
    /// Bytes as they are, on every media connection.
    void sendRaw(const QByteArray& bytes);

    bool stalled = false; ///< streams stay up, but no frame comes

protected:
    void received(QTcpSocket* socket, const Message& message) override;
    void closed(QTcpSocket* socket) override;

private:
    using Clock = std::chrono::steady_clock;
    struct Stream
    {
        QTcpSocket* signalling = nullptr;
        QByteArray callId;
        QByteArray from; ///< of the client, with its tag
        QByteArray to;
        Clock::time_point lastHeard = Clock::now();

        bool isTalk = false;
        int device = -1;
        const Channel* channel = nullptr;
        SceneVideo* video = nullptr;      ///< of the scene, as of the last key picture
        std::shared_ptr<CameraVideo> own; ///< of a camera that looks otherwise than its scene
        quint64 nextOwn = 0;              ///< picture of it; 0: none was sent yet
        int changesSeen = -1;
        Clock::time_point nextLook{}; ///< when to see anew what the camera shows

        QTcpSocket* media = nullptr; ///< or, over UDP:
        QHostAddress address;
        quint16 port = 0;

        quint32 frames = 0;
        int pictures = 0;
        Clock::time_point nextPicture{}; ///< none is due before the client has connected
        bool skipping = false;           ///< the client did not keep up: until the next key picture
    };

    int invite(QTcpSocket* socket, const Message& message, QByteArray& content);
    void acceptMedia();
    void readMedia(QTcpSocket* socket);
    void readDatagrams();
    void sendDuePictures();
    void lookAnew(Stream& stream);
    bool sendOwnPictures(Stream& stream);
    void sendSharedPicture(Stream& stream);
    void sendPicture(Stream& stream, bool isKey, const QByteArray& bytes);
    void sendFrame(Stream& stream, char type, const QByteArray& payload);
    void lookAfterStreams();
    void end(quint64 id); ///< and tells the client
    void remove(quint64 id);

    const Fleet& fleet;
    const Central& central;
    LiveCameras& cameras;
    Script& script;
    const Ports& ports;
    std::map<quint64, Stream> streams;

    QTcpServer mediaServer;
    QUdpSocket datagrams;
    std::map<QTcpSocket*, QByteArray> mediaInput; ///< what arrived and is not a whole frame yet
    QTimer pace;
};

} // namespace demo
