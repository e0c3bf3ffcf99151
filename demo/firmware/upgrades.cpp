#include "demo/firmware/upgrades.h"

#include <curl/curl.h>

#include <QElapsedTimer>
#include <QUrl>

#include "demo/firmware/firmware_file.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

/// One device's file on its way.
class Upgrades::Download
{
public:
    Download(CURLM* transfers, const QUrl& url, int bytesPerSecond)
        : transfers(transfers), request(curl_easy_init()), bytesPerSecond(bytesPerSecond)
    {
        time.start();
        curl_easy_setopt(request, CURLOPT_URL, url.toEncoded().constData());
        curl_easy_setopt(request, CURLOPT_PROTOCOLS_STR, "ftp");
        curl_easy_setopt(request, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(request, CURLOPT_CONNECTTIMEOUT, 5L);
        curl_easy_setopt(request, CURLOPT_BUFFERSIZE, 4'096L);
        curl_easy_setopt(request, CURLOPT_WRITEDATA, this);
        curl_easy_setopt(
            request, CURLOPT_SOCKOPTFUNCTION, +[](void*, curl_socket_t socket, curlsocktype) {
                constexpr int small = 32'768; // what waits here has left the server already
                setsockopt(socket, SOL_SOCKET, SO_RCVBUF, &small, sizeof small);
                return CURL_SOCKOPT_OK;
            });
        curl_easy_setopt(
            request, CURLOPT_WRITEFUNCTION, +[](const char* data, size_t, size_t size, Download* download) {
                if (!download->mayContinue())
                    return size_t(CURL_WRITEFUNC_PAUSE);
                download->content.append(data, qsizetype(size));
                return size;
            });
        curl_multi_add_handle(transfers, request);
    }
    ~Download()
    {
        curl_multi_remove_handle(transfers, request);
        curl_easy_cleanup(request);
    }
    Download(const Download&) = delete;
    Download& operator=(const Download&) = delete;

    bool is(const CURL* other) const { return request == other; }

    void continueInTime()
    {
        if (mayContinue())
            curl_easy_pause(request, CURLPAUSE_CONT);
    }

    int percent() const
    {
        curl_off_t size = 0;
        curl_easy_getinfo(request, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &size);
        return size > 0 ? int(content.size() * 100 / size) : 0;
    }

    QByteArray content;
    int toldPercent = -1;

private:
    bool mayContinue() const { return content.size() * 1000 <= time.elapsed() * bytesPerSecond; }

    CURLM* const transfers;
    CURL* const request;
    const int bytesPerSecond;
    QElapsedTimer time;
};

Upgrades::Upgrades(Fleet& fleet, Firmware& firmware, Central& central, Alarms& alarms, const Ports& ports)
    : fleet(fleet),
      firmware(firmware),
      central(central),
      alarms(alarms),
      ports(ports),
      transfers(curl_multi_init())
{
    connect(&timer, &QTimer::timeout, this, &Upgrades::work);
}

Upgrades::~Upgrades()
{
    downloads.clear();
    curl_multi_cleanup(transfers);
}

std::optional<Answer> Upgrades::command(const QByteArray& command, int device, const Values& values)
{
    constexpr int noRight = 4;
    const int rights = rightsOf(*Queries::findAccount(values["CUID"]));
    if (command == "GetPuUpgradeInfo")
        return rights & Right::SeeSettings ? info(device) : Answer::refusal(noRight);
    if (command == "PUUpgrade")
        return rights & Right::ChangeSettings ? upgrade(device, values["FilePath"])
                                              : Answer::refusal(noRight);
    if (command == "GetPuVersionInfo")
        return XmlText()
            .element("version_number", firmware.version(device))
            .element("version_author", u"VR"_s)
            .element("version_date", u"2026-02-11"_s);
    return {};
}

Answer Upgrades::info(int device) const
{
    return XmlText()
        .element("SoftVer", firmware.version(device))
        .element("DeviceType", firmware.model(device))
        .element("PacketType", firmware.type(device))
        .element("UpgradeState", downloads.contains(device) ? 1 : 0);
}

Answer Upgrades::upgrade(int device, const QString& address)
{
    if (address.isEmpty()) {
        if (!downloads.erase(device))
            return Answer::refusal(1); // nothing to cancel, or too late
        push(device, Cancelled);
        return {};
    }
    QUrl url(address);
    if (url.scheme() != "ftp"_L1 || downloads.contains(device) || restarting.contains(device))
        return Answer::refusal(1);
    if (url.path().endsWith(u'/')) // without a file, devices take the newest
        url.setPath("/Vx/"_L1 + firmware.type(device) + u'/' +
                    FirmwareFile::newest(firmware.type(device)).name());
    url.setPort(ports.files);
    downloads.emplace(device, std::make_unique<Download>(transfers, url, bytesPerSecond));
    timer.start(20ms);
    return {};
}

void Upgrades::work()
{
    for (const auto& [device, download] : downloads)
        download->continueInTime();
    int running = 0;
    curl_multi_perform(transfers, &running);
    int left = 0;
    while (const CURLMsg* message = curl_multi_info_read(transfers, &left)) {
        const auto done = std::ranges::find_if(
            downloads, [&](const auto& entry) { return entry.second->is(message->easy_handle); });
        if (message->msg != CURLMSG_DONE || done == downloads.end())
            continue;
        const int device = done->first;
        const bool isWhole = message->data.result == CURLE_OK;
        const std::unique_ptr<Download> download = std::move(done->second);
        downloads.erase(done);
        if (isWhole)
            install(device, download->content);
        else
            push(device, DownloadFailed);
    }
    for (auto& [device, download] : downloads) {
        const int percent = download->percent();
        if (percent != std::exchange(download->toldPercent, percent))
            push(device, Upgrading, percent);
    }
    // What a device fetches ends with its connection.
    std::erase_if(downloads, [this](const auto& entry) { return !fleet.state(entry.first).onLine; });
    std::erase_if(restarting, [this](int device) {
        if (!fleet.state(device).onLine)
            return false;
        push(device, Upgraded);
        return true;
    });
    if (downloads.empty() && restarting.empty())
        timer.stop();
}

void Upgrades::install(int device, const QByteArray& content)
{
    const std::optional<FirmwareFile> file = FirmwareFile::read(content);
    if (!file)
        return push(device, Failed);
    if (file->type != firmware.type(device))
        return push(device, WrongFirmware);
    push(device, Restarting);
    firmware.install(device, file->version);
    alarms.restart(device);
    restarting.insert(device);
}

void Upgrades::push(int device, Result result, int percent)
{
    XmlText upgrade;
    upgrade.element("GUID", fleet.devices()[size_t(device)].PUID).element("UpgradeResult", result);
    if (result == Upgrading)
        upgrade.element("UpgradeSchedule", percent);
    central.push("UpgradeInfoNotify", upgrade.text(), NotifyUpgrades);
}

} // namespace demo
