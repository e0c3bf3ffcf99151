/*
 * Lists an FTP folder through libcurl's wildcard transfers and builds FTP addresses that carry
 * their account. libcurl reads the folder, then calls take for each entry that matches the star,
 * while limitSize can end the transfer. A listing comes back with its entries or with an error,
 * never with both.
 */
#include "support/http/ftp.h"

#include <memory>

#include <curl/curl.h>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {
/// Notes an entry, and has its content left where it is.
long take(const curl_fileinfo* file, FtpListing* listing, int)
{
    const QString name = QString::fromUtf8(file->filename);
    if (name != "."_L1 && name != ".."_L1)
        listing->entries.push_back({name, file->filetype == CURLFILETYPE_DIRECTORY});
    return CURL_CHUNK_BGN_FUNC_SKIP;
}

/// Ends a request whose answer grows beyond all measure: it is kept until it is whole.
int limitSize(void*, curl_off_t, curl_off_t received, curl_off_t, curl_off_t)
{
    constexpr curl_off_t most = 10'000'000;
    return received > most;
}

// Escapes all but unreserved characters and those in kept: with "/" kept, "a b/c" becomes
// "a%20b/c".
QByteArray encoded(const QString& text, const QByteArray& kept = {})
{
    return QUrl::toPercentEncoding(text, kept);
}
} // namespace

FtpListing ListFtpFolder(const FtpAccount& account, const QString& folder)
{
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> request(curl_easy_init(), curl_easy_cleanup);
    const QByteArray url = "ftp://" + account.server.toUtf8() + ':' + QByteArray::number(account.port) + '/' +
                           encoded(folder, "/") + "/*";
    FtpListing listing;
    char error[CURL_ERROR_SIZE] = "";
    curl_easy_setopt(request.get(), CURLOPT_URL, url.constData());
    curl_easy_setopt(request.get(), CURLOPT_PROTOCOLS_STR, "ftp");
    // libcurl copies its string options, so these temporaries may end with the statement.
    curl_easy_setopt(request.get(), CURLOPT_USERNAME, account.user.toUtf8().constData());
    curl_easy_setopt(request.get(), CURLOPT_PASSWORD, account.password.toUtf8().constData());
    curl_easy_setopt(request.get(), CURLOPT_CONNECTTIMEOUT, 5L);
    curl_easy_setopt(request.get(), CURLOPT_TIMEOUT, 15L);
    // Timeouts must do without signals, which would concern the whole process and not just this
    // thread.
    curl_easy_setopt(request.get(), CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(request.get(), CURLOPT_QUICK_EXIT, 1L);
    curl_easy_setopt(request.get(), CURLOPT_WILDCARDMATCH, 1L); // tells folders from files
    curl_easy_setopt(request.get(), CURLOPT_CHUNK_BGN_FUNCTION, take);
    curl_easy_setopt(request.get(), CURLOPT_CHUNK_DATA, &listing);
    // libcurl calls limitSize only while progress reports are on.
    curl_easy_setopt(request.get(), CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(request.get(), CURLOPT_XFERINFOFUNCTION, limitSize);
    curl_easy_setopt(request.get(), CURLOPT_ERRORBUFFER, error);
    const CURLcode result = curl_easy_perform(request.get());
    if (result == CURLE_ABORTED_BY_CALLBACK)
        return {{}, u"The list is too long"_s};
    // Entries noted before a failure are dropped. The error buffer may have stayed empty, and then
    // the general text for the code is used.
    if (result != CURLE_OK && result != CURLE_REMOTE_FILE_NOT_FOUND) // the latter: an empty folder
        listing = {{}, QString::fromUtf8(*error ? error : curl_easy_strerror(result))};
    return listing;
}

QString ftpAddress(const FtpAccount& account, const QString& path)
{
    // A ":", "@" or "/" in the user name or password would split the address in the wrong place,
    // so "a@b" goes in as "a%40b".
    return QString::fromLatin1("ftp://" + encoded(account.user) + ':' + encoded(account.password) + '@' +
                               account.server.toLatin1() + '/' + encoded(path, "/"));
}
