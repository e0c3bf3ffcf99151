#pragma once

#include <functional>
#include <map>
#include <mutex>

#include <QByteArray>
#include <QThread>

/// A web server for tests on a free port, which answers as it is told to. It runs on a thread of its own.
class WebPeer
{
public:
    struct Reply
    {
        QByteArray bytes;     ///< all that is sent, from the status line on
        bool close = false;   ///< the connection ends after them
        bool endless = false; ///< their last one is sent again and again
    };
    /// Called for each request, on the server's thread, with the path and query asked for.
    using Handler = std::function<Reply(const QByteArray& path)>;

    explicit WebPeer(Handler handler);
    ~WebPeer();

    /// "http://127.0.0.1:PORT"
    QString address() const { return root; }
    int connectionCount() const { return connections; }
    /// Paths asked for so far, with how many times each.
    std::map<QByteArray, int> received() const;

    static Reply document(const QByteArray& body, const QByteArray& status = "200 OK",
                          const QByteArray& headers = {});

private:
    class Server;

    Handler handler;
    QString root;
    std::atomic<int> connections = 0;
    mutable std::mutex mutex;
    std::map<QByteArray, int> requests;
    QThread thread;
};
