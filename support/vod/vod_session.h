#pragma once

#include <thread>

#include "support/records/media_frame.h"
#include "support/vod/vod_connection.h"

/// A stream or a transfer of pictures, on a thread of its own.
class VodSession
{
public:
    VodSession(VodServer server, VodConnection::Request request, std::optional<QDateTime> position,
               VodCallbacks callbacks);
    ~VodSession();

    void play(const QDateTime& position);
    /// Ends everything; returns at once.
    void end() { ending.set(); }

private:
    enum class Ended
    {
        Stopped,  ///< as the owner wishes
        Complete, ///< the pictures are there
        Lost,
        Broken ///< the server goes on sending what nobody asked for
    };

    void run();
    /// The request for what is still to come.
    VodConnection::Request nextRequest();
    Ended receive(VodConnection& connection);
    /// Offers it until it is taken; false when a jump or the end makes that pointless.
    bool offer(const QByteArray& frame);
    void tellConnection(bool connected);
    void remember(const VxFrameHeader& header);
    using Values = decltype(VodConnection::Request::values);
    /// What asks for this picture; the end of the values when nothing does, or does no more.
    Values::const_iterator askedFor(const VxFrameHeader& header) const;
    std::optional<QDateTime> takeJump();

    const VodServer server;
    VodConnection::Request request;
    const VodCallbacks callbacks;
    const bool isStream;

    std::mutex mutex;
    std::optional<QDateTime> wanted; ///< a jump that the thread has yet to see; guarded by the mutex
    WakeEvent jumping;               ///< set as long as there is one
    WakeEvent ending;

    // For the thread alone:
    std::optional<qint64> awaited;               ///< the position of the jump under way
    std::optional<std::pair<qint64, char>> last; ///< time and letter of the last frame taken since a jump
    std::optional<QDateTime> begin;              ///< the position before that
    bool isLost = false;                         ///< the connection, and nothing has come since
    bool complete = false;                       ///< 'E' has come

    std::thread thread;
};
