/*
 * Downloads documents over HTTP and HTTPS with one libcurl request, used again for each download
 * inside a multi handle that keeps the connections. HttpDownload repeats refused requests;
 * download sets up the request, drives it until it ends or a stop is asked for, and turns the
 * outcome into an answer. The data passes through receive into a Body that lives only as long as
 * the call to download.
 */
#include "support/http/http.h"

#include <csignal>

#include <curl/curl.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int maxRedirects = 5;

void prepareOnce()
{
    // The initializer of a static runs once, even when several threads create their first clients
    // together.
    static const bool prepared = [] {
        // An encrypted connection that its server has closed would end the program.
        std::signal(SIGPIPE, SIG_IGN);
        return curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    }();
    Q_ASSERT(prepared);
}

struct Body
{
    QByteArray bytes;
    qsizetype limit;
};

size_t receive(const char* data, size_t, size_t size, void* target)
{
    Body& body = *static_cast<Body*>(target);
    // Also catches an answer whose length the server did not announce, which cannot be refused
    // beforehand.
    if (qsizetype(size) > body.limit - body.bytes.size())
        return 0; // ends the request
    body.bytes.append(data, qsizetype(size));
    return size;
}

} // namespace

HttpClient::HttpClient(const HttpOptions& options, std::stop_token stop)
    : options(options), stop(std::move(stop))
{
    prepareOnce();
    connections = curl_multi_init();
    request = curl_easy_init();
}

HttpClient::~HttpClient()
{
    curl_easy_cleanup(request);
    curl_multi_cleanup(connections);
}

HttpAnswer HttpClient::HttpDownload(const QString& url)
{
    constexpr int tries = 3; // some servers refuse the first requests of a connection
    HttpAnswer answer = download(url.toUtf8());
    // Other failures are not repeated. Each try has a timeout of its own, so three can take 45
    // seconds with the default options.
    for (int done = 1; done < tries && (answer.status == 401 || answer.status == 407); ++done)
        answer = download(url.toUtf8());
    return answer;
}

HttpAnswer HttpClient::download(const QByteArray& url)
{
    Body body{{}, options.maxBody};
    char error[CURL_ERROR_SIZE] = "";

    curl_easy_setopt(request, CURLOPT_URL, url.constData());
    curl_easy_setopt(request, CURLOPT_PROTOCOLS_STR, "http,https");
    // Keeps a redirect from leading to another protocol, such as file or ftp.
    curl_easy_setopt(request, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(request, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(request, CURLOPT_MAXREDIRS, long(maxRedirects));
    curl_easy_setopt(request, CURLOPT_USERAGENT, options.userAgent.constData());
    curl_easy_setopt(request, CURLOPT_CONNECTTIMEOUT_MS, long(options.connectTimeout.count()));
    curl_easy_setopt(request, CURLOPT_TIMEOUT_MS, long(options.timeout.count()));
    curl_easy_setopt(request, CURLOPT_MAXFILESIZE_LARGE, curl_off_t(options.maxBody));
    curl_easy_setopt(request, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(request, CURLOPT_QUICK_EXIT, 1L); // never waits for a name that is being looked up
    curl_easy_setopt(request, CURLOPT_WRITEFUNCTION, receive);
    curl_easy_setopt(request, CURLOPT_WRITEDATA, &body);
    curl_easy_setopt(request, CURLOPT_ERRORBUFFER, error);

    curl_multi_add_handle(connections, request);
    {
        // curl_multi_wakeup may be called from any thread. libcurl remembers a wakeup that comes
        // before the poll, so a stop between the check and the poll is not held up by the longest
        // wait. The block ends the callback before the request is taken apart.
        std::stop_callback wake(stop, [this] { curl_multi_wakeup(connections); });
        int running = 1;
        while (running && !stop.stop_requested()) {
            constexpr int longestWait = 1000;
            curl_multi_perform(connections, &running);
            if (running)
                curl_multi_poll(connections, nullptr, 0, longestWait, nullptr);
        }
    }

    HttpAnswer answer;
    int left = 0;
    // Has to be read before the request is removed, as the message does not outlive that. There is
    // none when a stop ended the loop first.
    const CURLMsg* done = curl_multi_info_read(connections, &left);
    if (!done) {
        answer.error = u"stopped"_s;
    } else if (done->data.result != CURLE_OK) {
        answer.error = QString::fromUtf8(*error ? error : curl_easy_strerror(done->data.result));
    } else {
        long status = 0;
        curl_easy_getinfo(request, CURLINFO_RESPONSE_CODE, &status);
        answer.status = int(status);
        if (status != 200)
            answer.error = u"HTTP status %1"_s.arg(status);
        else if (body.bytes.isEmpty())
            answer.error = u"empty answer"_s;
        else
            answer.body = std::move(body.bytes);
    }
    curl_multi_remove_handle(connections, request);
    // Otherwise the request would go on pointing to body and error, which end with this call. It
    // also clears the options, so each download sets them all anew.
    curl_easy_reset(request); // connections stay
    return answer;
}
