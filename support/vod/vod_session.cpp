/*
 * Keeps a stream or a transfer of pictures going on a thread of its own, across lost connections.
 * run opens one connection after another; receive hands the frames of each to the callback, and
 * remember notes what was taken, so that nextRequest can go on from there. A stream remembers its
 * last frame, a transfer shortens its list of pictures. Other threads step in through wanted,
 * which the mutex guards, and through the events jumping and ending.
 */
#include "support/vod/vod_session.h"

#include <pthread.h>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using std::chrono::milliseconds;

namespace {
constexpr milliseconds openTime = 15s;
/// A server that is asked for something sends it earlier.
constexpr milliseconds longestSilence = 15s;
/// Until a frame that was refused is offered again.
constexpr milliseconds refusedPause = 10ms;
constexpr milliseconds shortestPause = 500ms;
constexpr milliseconds longestPause = 5s;
/// Frames of a transfer that are none of its pictures. A server that sends more would go on for ever.
constexpr int mostStrays = 100;
} // namespace

// The thread enters run at once, so what run uses must be constructed before it. isStream reads
// the member, as the parameter of the same name has been moved from.
VodSession::VodSession(VodServer server, VodConnection::Request request, std::optional<QDateTime> position,
                       VodCallbacks callbacks)
    : server(std::move(server)),
      request(std::move(request)),
      callbacks(std::move(callbacks)),
      isStream(this->request.command == "VodOpenReq"),
      begin(std::move(position)),
      thread([this] { run(); })
{
}

VodSession::~VodSession()
{
    // Must come before the join, which would otherwise wait for as long as the stream goes on.
    end();
    thread.join();
}

void VodSession::play(const QDateTime& position)
{
    const std::lock_guard lock(mutex);
    // Replaces a jump not yet taken, so only the last of several is made. Value and event change
    // under one lock, here and in takeJump, and so can't disagree.
    wanted = position;
    jumping.set();
}

std::optional<QDateTime> VodSession::takeJump()
{
    const std::lock_guard lock(mutex);
    jumping.clear();
    return std::exchange(wanted, std::nullopt);
}

void VodSession::run()
{
    pthread_setname_np(pthread_self(), "vod");
    const auto pause = [this](milliseconds time) {
        pollfd entries[] = {ending.entry()};
        waitFor(entries, Clock::steady() + time);
    };
    bool isFirst = true;
    VodResult result = VodResult::Ok;
    milliseconds untilNext = shortestPause;
    while (!ending.isSet()) {
        if (const auto jump = takeJump()) {
            begin = jump;
            // nextRequest prefers the last frame to a position, so a jump has to forget it.
            last.reset();
            complete = false;
        }
        const auto opened = VodConnection::open(server, nextRequest(), Clock::steady() + openTime, ending);
        if (ending.isSet())
            break;
        if (opened.result != VodResult::Ok) {
            // What went well once is tried again, unless the user has lost the right to it.
            if (isFirst || opened.result == VodResult::NoRight) {
                result = opened.result;
                break;
            }
            pause(untilNext);
            // While attempts fail the pauses are 0.5, 1, 2 and 4 seconds, then 5 each time.
            untilNext = std::min(untilNext * 2, longestPause);
            continue;
        }
        isFirst = false;
        // A connection that starts at a position must first tell of it by its 'R'. One that goes
        // on after a frame has none to wait for.
        awaited = begin && !last ? std::optional(PlatformTime::toMicroseconds(*begin)) : std::nullopt;
        const Ended how = receive(*opened.connection);
        // Pictures that came are struck from the request, so an empty list means success, even if
        // the connection broke before the end was told.
        const bool hasAll = !isStream && request.values.empty();
        if (how == Ended::Broken && !hasAll)
            result = VodResult::Refused;
        if (how != Ended::Lost || hasAll)
            break;
        // A server that gives nothing is not asked again at once.
        if (isLost)
            pause(untilNext);
        // isLost is still set here only if no frame came since the last loss. After a connection
        // that did give frames the next one is tried at once, and the pauses start again from the
        // shortest.
        untilNext = isLost ? std::min(untilNext * 2, longestPause) : shortestPause;
        tellConnection(false);
    }
    if (callbacks.finished)
        callbacks.finished(ending.isSet() ? VodResult::Ok : result);
}

void VodSession::tellConnection(bool connected)
{
    // Calls only on a change: exchange returns the old isLost, which equals connected just when
    // the state turns over.
    if (std::exchange(isLost, !connected) == connected && callbacks.connection)
        callbacks.connection(connected);
}

VodConnection::Request VodSession::nextRequest()
{
    VodConnection::Request next = request;
    if (!isStream)
        return next;
    // A last frame of type 'G' at 5000000 microseconds is sent as "5000000G".
    if (last)
        next.values.emplace_back(u"After"_s, QString::number(last->first) + QLatin1Char(last->second));
    else if (begin)
        next.values.emplace_back(u"Position"_s, writeVodTime(*begin));
    return next;
}

VodSession::Ended VodSession::receive(VodConnection& connection)
{
    // When the last whole frame came; bytes that don't complete one do not put off the timeout.
    milliseconds heard = Clock::steady();
    int strays = 0;
    while (!ending.isSet()) {
        if (const auto jump = takeJump()) {
            begin = jump;
            last.reset();
            complete = false;
            // Frames still on their way from the old position, and the 'R' of an earlier jump, are
            // dropped until the one with this time comes.
            awaited = PlatformTime::toMicroseconds(*jump);
            heard = Clock::steady();
            if (!connection.jump(*jump, ending))
                return ending.isSet() ? Ended::Stopped : Ended::Lost;
        }
        const std::optional<QByteArray> frame = connection.next();
        // Frames already read are used up before waiting, as the socket would not report them
        // again.
        if (!frame) {
            pollfd entries[] = {connection.entry(), ending.entry(), jumping.entry()};
            // After the end silence is normal, so the wait goes on by the hour instead of counting
            // as a loss.
            const bool isIdle = complete && !awaited;
            if (!waitFor(entries, isIdle ? Clock::steady() + 1h : heard + longestSilence)) {
                if (isIdle)
                    continue;
                return Ended::Lost;
            }
            if (entries[0].revents && !connection.receive()) {
                // After the end there is nothing to lose until the next jump.
                if (!isIdle)
                    return Ended::Lost;
                pollfd waiting[] = {ending.entry(), jumping.entry()};
                while (!ending.isSet() && !jumping.isSet())
                    waitFor(waiting, Clock::steady() + 1h);
                // The jump is not taken here: it stays set, and run puts it into the request of
                // the next connection.
                return ending.isSet() ? Ended::Stopped : Ended::Lost;
            }
            continue;
        }
        heard = Clock::steady();
        tellConnection(true);
        const auto header = VxFrameHeader::read(*frame);
        if (awaited) {
            if (header->type != VxFrameType::Repositioned || header->time != *awaited)
                continue;
            awaited.reset();
        }
        if (!isStream && header->type != VxFrameType::End && askedFor(*header) == request.values.end()) {
            // The hundredth stray is still passed over; the next one breaks off the transfer.
            if (++strays > mostStrays)
                return Ended::Broken;
            continue;
        }
        // Not taken because of a jump or the end, which the top of the loop deals with.
        if (!offer(*frame))
            continue;
        heard = Clock::steady(); // it may have been kept waiting for long
        // Only after the callback took it, so that a frame never delivered is asked for again.
        remember(*header);
        // A stream stays open after its end, as the user may jump back.
        if (header->type == VxFrameType::End && !isStream)
            return Ended::Complete;
    }
    return Ended::Stopped;
}

bool VodSession::offer(const QByteArray& frame)
{
    pollfd entries[] = {ending.entry(), jumping.entry()};
    while (callbacks.frame && !callbacks.frame(frame)) {
        // True means that an event came, so the frame is given up; when the pause merely runs out,
        // it is offered again.
        if (waitFor(entries, Clock::steady() + refusedPause))
            return false;
    }
    return true;
}

void VodSession::remember(const VxFrameHeader& header)
{
    if (header.type == VxFrameType::End) {
        complete = true;
    } else if (header.type == VxFrameType::Snapshot) {
        // Those that came are not asked for again, nor those before them, which are gone.
        if (const auto asked = askedFor(header); asked != request.values.end())
            request.values.erase(request.values.cbegin(), asked + 1);
    } else if (header.type != VxFrameType::Repositioned) {
        // An 'R' does not count as a last frame: if the connection is lost right after it, the
        // next one starts from begin again.
        last = {header.time, char(header.type)};
    }
}

VodSession::Values::const_iterator VodSession::askedFor(const VxFrameHeader& header) const
{
    if (header.type != VxFrameType::Snapshot)
        return request.values.end();
    const QString name =
        writeVodTime(PlatformTime::fromMicroseconds(header.time)) + u'.' + QString::number(header.number);
    // A request for the picture after another can't name it beforehand, so it matches any picture
    // that comes.
    return std::ranges::find_if(request.values, [&name](const auto& value) {
        return value.first == "After"_L1 || value.second == name;
    });
}
