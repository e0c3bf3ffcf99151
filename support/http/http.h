#pragma once

#include <chrono>
#include <stop_token>

#include <QByteArray>
#include <QString>

#include "support/http/export.h"

struct HttpOptions
{
    std::chrono::milliseconds connectTimeout{5000};
    std::chrono::milliseconds timeout{15000}; ///< of a whole request
    qsizetype maxBody = 10'000'000;           ///< a longer answer is a failure
    QByteArray userAgent = "Dunmarrow";
};

/// What a server said: a body, or why there is none.
struct HttpAnswer
{
    int status = 0;  ///< 0 when no answer came
    QByteArray body; ///< never empty in a good answer
    QString error;   ///< for a log; empty in a good answer

    bool ok() const { return error.isEmpty(); }
};

/// Gets documents from web servers and keeps the connections open for the next ones. A download waits for its
/// server, so it has no place on the GUI thread. Each thread needs a client of its own.
///
///     const HttpAnswer answer = HttpClient({.timeout = 3s}).HttpDownload(url);
class HTTP_EXPORT HttpClient
{
public:
    /// A stop, asked for by any thread, ends the download under way and all later ones at once.
    explicit HttpClient(const HttpOptions& options = {}, std::stop_token stop = {});
    HttpClient(const HttpClient&) = delete;
    HttpClient& operator=(const HttpClient&) = delete;
    ~HttpClient();

    HttpAnswer HttpDownload(const QString& url);

private:
    HttpAnswer download(const QByteArray& url);

    HttpOptions options;
    std::stop_token stop;
    void* connections; ///< libcurl's handles
    void* request;
};
