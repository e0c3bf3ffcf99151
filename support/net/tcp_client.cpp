#include "support/net/tcp_client.h"

#include <cerrno>
#include <memory>
#include <thread>

#include <arpa/inet.h>
#include <linux/sockios.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

using std::chrono::milliseconds;

namespace {
std::optional<sockaddr_in> socketAddress(const Endpoint& peer)
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(peer.port);
    if (inet_pton(AF_INET, peer.address.toLatin1().constData(), &address.sin_addr) != 1)
        return {};
    return address;
}

QString dotted(const in_addr& address)
{
    char text[INET_ADDRSTRLEN] = "";
    inet_ntop(AF_INET, &address, text, sizeof text);
    return QString::fromLatin1(text);
}

std::optional<QString> lookUp(const QByteArray& host)
{
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (getaddrinfo(host.constData(), nullptr, &wanted, &found) != 0)
        return {};
    const QString address = dotted(reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr);
    freeaddrinfo(found);
    return address;
}

bool wouldBlock()
{
    return errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR;
}
} // namespace

std::optional<QString> resolveHost(const QString& host, milliseconds deadline, const WakeEvent& end)
{
    const QByteArray name = host.trimmed().toUtf8();
    if (in_addr address; inet_pton(AF_INET, name.constData(), &address) == 1)
        return dotted(address);

    // The system's lookup cannot be interrupted: it gets a thread and data of its own, and may end later.
    struct Lookup
    {
        std::optional<QString> address;
        WakeEvent done;
    };
    const auto lookup = std::make_shared<Lookup>();
    std::thread([lookup, name] {
        lookup->address = lookUp(name);
        lookup->done.set();
    }).detach();
    pollfd entries[] = {lookup->done.entry(), end.entry()};
    waitFor(entries, deadline);
    return lookup->done.isSet() ? lookup->address : std::nullopt;
}

CTcpClient::~CTcpClient()
{
    close();
}

CTcpClient::CTcpClient(CTcpClient&& other) noexcept
    : descriptor(std::exchange(other.descriptor, -1)), buffer(std::move(other.buffer))
{
}

CTcpClient& CTcpClient::operator=(CTcpClient&& other) noexcept
{
    std::swap(descriptor, other.descriptor);
    std::swap(buffer, other.buffer);
    return *this;
}

void CTcpClient::close()
{
    if (isOpen())
        ::close(std::exchange(descriptor, -1));
}

qsizetype CTcpClient::unconfirmed() const
{
    int bytes = 0;
    return isOpen() && ioctl(descriptor, SIOCOUTQ, &bytes) == 0 ? bytes : 0;
}

bool CTcpClient::waitUntilConfirmed(milliseconds deadline, const WakeEvent& end) const
{
    constexpr milliseconds pause{2}; // the system doesn't tell when it comes
    while (unconfirmed() > 0) {
        pollfd entries[] = {entry(0), end.entry()};
        if (waitFor(entries, std::min(deadline, Clock::steady() + pause)) || Clock::steady() >= deadline)
            return false;
    }
    return true;
}

void CTcpClient::abandon()
{
    const linger discard{1, 0};
    if (unconfirmed() > 0)
        setsockopt(descriptor, SOL_SOCKET, SO_LINGER, &discard, sizeof discard);
    close();
}

std::optional<CTcpClient> CTcpClient::connect(const Endpoint& peer, milliseconds deadline,
                                              const WakeEvent& end)
{
    const auto address = socketAddress(peer);
    if (!address)
        return {};
    CTcpClient client(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    if (!client.isOpen())
        return {};
    const int on = 1;
    setsockopt(client.descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    if (::connect(client.descriptor, reinterpret_cast<const sockaddr*>(&*address), sizeof *address) != 0) {
        if (errno != EINPROGRESS)
            return {};
        pollfd entries[] = {client.entry(POLLOUT), end.entry()};
        if (!waitFor(entries, deadline) || end.isSet())
            return {};
        int error = 0;
        socklen_t size = sizeof error;
        if (getsockopt(client.descriptor, SOL_SOCKET, SO_ERROR, &error, &size) != 0 || error != 0)
            return {};
    }
    return client;
}

std::optional<CTcpClient> CTcpClient::openUdp(const Endpoint& peer)
{
    const auto address = socketAddress(peer);
    if (!address)
        return {};
    CTcpClient client(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    // Room for a large key picture, whose packets come all at once.
    const int room = 4 << 20;
    setsockopt(client.descriptor, SOL_SOCKET, SO_RCVBUF, &room, sizeof room);
    if (::connect(client.descriptor, reinterpret_cast<const sockaddr*>(&*address), sizeof *address) != 0)
        return {};
    return client;
}

bool CTcpClient::send(QByteArrayView data, milliseconds deadline, const WakeEvent& end)
{
    QByteArray rest = data.toByteArray();
    while (sendSome(rest)) {
        if (rest.isEmpty())
            return true;
        pollfd entries[] = {entry(POLLOUT), end.entry()};
        if (!waitFor(entries, deadline) || end.isSet())
            return false;
    }
    return false;
}

bool CTcpClient::sendSome(QByteArray& data)
{
    qsizetype sent = 0;
    bool open = true;
    while (sent < data.size()) {
        const ssize_t count =
            ::send(descriptor, data.constData() + sent, size_t(data.size() - sent), MSG_NOSIGNAL);
        if (count < 0) {
            open = wouldBlock();
            break;
        }
        sent += count;
    }
    data.remove(0, sent);
    return open;
}

std::optional<QByteArrayView> CTcpClient::receive()
{
    buffer.resize(64 << 10);
    const ssize_t count = ::recv(descriptor, buffer.data(), size_t(buffer.size()), 0);
    if (count > 0)
        return QByteArrayView(buffer).first(count);
    if (count < 0 && wouldBlock())
        return QByteArrayView();
    return {};
}

QString CTcpClient::localAddress() const
{
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(descriptor, reinterpret_cast<sockaddr*>(&address), &size);
    return dotted(address.sin_addr);
}
