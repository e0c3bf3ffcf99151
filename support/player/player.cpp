/*
 * Keeps incoming frames until they are due, then decodes, shows and plays them in run(). input()
 * gives live frames a due time from the cushion and recorded ones their own time, and wakes run(),
 * which returns when it wants to be called next. The mutex guards the state that both share;
 * decoding, drawing and sound happen outside it, on copies taken under it. With a clock, the time
 * moves by what tellClock() reports. Nothing is played before start(), and close() ends it for
 * good.
 */
#include "support/player/player.h"

#include <QBuffer>

#include "support/base/background.h"
#include "support/base/files.h"
#include "support/base/time.h"
#include "support/player/play_wnd.h"

namespace {
/// How much of a recording waits in a player, at normal speed.
constexpr std::chrono::milliseconds recordedAhead{3000};
/// And how many bytes at most, as long as that is more than nothing.
constexpr qsizetype recordedBytes = 32 << 20;
/// After this long without another one, a picture of a recording is out of date: there is a gap.
constexpr std::chrono::milliseconds recordedGap{2000};
} // namespace

VxPlayer::~VxPlayer()
{
    close();
}

void VxPlayer::close()
{
    {
        // Comes first, so that input(), start() and addWindow() let nothing new in while the rest
        // is taken down.
        std::lock_guard lock(mutex);
        closed = true;
    }
    stop();
    stopTalk();
    stopRecord();
    // The windows may live on and share these views, so texts and drawing functions have to be
    // taken out of them here.
    for (const auto& view : std::exchange(views, {})) {
        view->texts.clear();
        view->draw = nullptr;
    }
}

bool VxPlayer::input(QByteArrayView bytes)
{
    if (clock)
        return inputRecorded(bytes);
    Frame frame = Frame::read(bytes);
    if (!frame.payload)
        return true;
    std::lock_guard lock(mutex);
    if (closed)
        return true;
    const milliseconds now = Clock::steady();
    frame.due = cushion.due(frame.header.time, now);
    // A live stream is recorded as it arrives; frames of a recording are recorded by run(), when
    // they fall due.
    if (recorder)
        recorder->add(frame);
    buffer.add(frame);
    // run() moves the buffer on only while playing. Otherwise it is done here, and the frames
    // reached are dropped.
    if (playing)
        pool->wake(*this, frame.due);
    else
        buffer.advance(now);
    return true;
}

bool VxPlayer::inputRecorded(QByteArrayView bytes)
{
    const auto header = VxFrameHeader::read(bytes);
    if (!header)
        return true;
    std::lock_guard lock(mutex);
    if (closed)
        return true;
    // After a jump the stream may still bring frames from the old place. They are dropped until it
    // reports the very time asked for, so that of two quick jumps only the second counts.
    if (awaited && header->type == VxFrameType::Repositioned && header->time == *awaited)
        awaited.reset();
    if (awaited)
        return true;
    if (header->type == VxFrameType::End) {
        ended = true;
        tellClock();
        if (playing)
            pool->wake(*this, Clock::steady());
        return true;
    }
    const milliseconds now = clock->now();
    // At speed 4 this means 12 seconds ahead, at half speed still 3.
    const bool hasEnough = until && *until > now + recordedAhead * std::max(1., clock->speed());
    // The byte limit holds only while something lies ahead of the clock. A player that has run dry
    // would otherwise refuse the very data for which the clock waits.
    if (hasEnough || (until && *until > now && buffer.size() > recordedBytes))
        return false;
    Frame frame = Frame::read(bytes);
    if (!frame.payload)
        return true;
    frame.due = milliseconds(header->time / 1000);
    until = frame.due;
    buffer.add(frame);
    tellClock();
    if (const auto time = clock->dueAt(frame.due); time && playing)
        pool->wake(*this, *time);
    return true;
}

void VxPlayer::tellClock()
{
    const auto next = buffer.nextDue();
    const bool hasDue = next && *next <= clock->now();
    // Without a shown window there is nothing to catch up with, so such a player must not hold the
    // clock up after a jump. Others have to work off their due frames first.
    clock->tell(*this, {until, next, ended, !isShown() || (!hasDue && buffer.isShown())});
}

bool VxPlayer::isShown() const
{
    return std::any_of(views.begin(), views.end(), [](const auto& view) { return view->isShown(); });
}

void VxPlayer::setClock(std::shared_ptr<PlayClock> next)
{
    std::lock_guard lock(mutex);
    clock = std::move(next);
}

void VxPlayer::awaitJump(qint64 time)
{
    std::lock_guard lock(mutex);
    buffer.restart();
    awaited = time;
    // After a jump back, the old value would lie far ahead of the clock, and inputRecorded() would
    // refuse the new frames as more than enough.
    until.reset();
    ended = false;
    playedTime = 0;
}

bool VxPlayer::isLeftOut() const
{
    return clock && clock->isLeftOut(*this);
}

bool VxPlayer::hasEnded() const
{
    std::lock_guard lock(mutex);
    return ended && !buffer.nextDue();
}

void VxPlayer::start()
{
    {
        std::lock_guard lock(mutex);
        // Not for one that plays already: add() would replace its reported supply with an empty
        // one and hold the clock up.
        if (clock && !playing && !closed)
            clock->add(*this);
        playing = !closed;
    }
    wake();
}

void VxPlayer::stop()
{
    {
        std::lock_guard lock(mutex);
        playing = false;
        if (clock)
            clock->remove(*this);
    }
    // Called without the mutex, which run() takes itself. The decoder belongs to run(), so it goes
    // only after the task has left the pool.
    pool->remove(*this);
    decoder.reset();
    std::vector<std::shared_ptr<View>> emptied;
    {
        std::lock_guard lock(mutex);
        paused = false;
        buffer = {};
        picture = {};
        playedTime = 0;
        cameraSize = {};
        emptied = views;
    }
    for (const auto& view : emptied)
        view->clear();
}

void VxPlayer::setPaused(bool pause)
{
    {
        std::lock_guard lock(mutex);
        paused = pause;
    }
    wake();
}

void VxPlayer::setCushion(milliseconds length)
{
    std::lock_guard lock(mutex);
    cushion.setLength(length);
}

void VxPlayer::addWindow(VxPlayWnd* window)
{
    // Done before locking: the former player may be this one, and its removeWindow() takes the
    // same mutex.
    if (const auto before = window->player.lock())
        before->removeWindow(window);
    {
        std::lock_guard lock(mutex);
        if (closed)
            return;
        views.push_back(window->view);
    }
    window->player = weak_from_this();
    wake();
}

void VxPlayer::removeWindow(VxPlayWnd* window)
{
    {
        std::lock_guard lock(mutex);
        std::erase(views, window->view);
    }
    // run() may still hold the old view and show pictures in it. The window therefore gets a new
    // one of the same geometry, and the old one forgets the window.
    const auto before = std::exchange(window->view, std::make_shared<View>(window, window->view->geometry()));
    before->forgetWindow();
    window->player.reset();
    window->view->tellWindow();
}

void VxPlayer::setKeepProportions(bool keep)
{
    {
        std::lock_guard lock(mutex);
        keepProportions = keep;
    }
    wake();
}

void VxPlayer::setViewArea(QMargins margins)
{
    {
        std::lock_guard lock(mutex);
        viewArea = margins;
    }
    wake();
}

void VxPlayer::wake()
{
    std::lock_guard lock(mutex);
    if (playing)
        pool->wake(*this, Clock::steady());
}

QSize VxPlayer::pictureSize() const
{
    std::lock_guard lock(mutex);
    return cameraSize;
}

qint64 VxPlayer::pictureTime() const
{
    std::lock_guard lock(mutex);
    // The time of a recording goes on while no window is shown, when the picture may be empty and
    // its time 0.
    return clock ? playedTime : picture.time;
}

bool VxPlayer::capture(const QString& path) const
{
    std::shared_ptr<const AVFrame> content;
    std::vector<Frame> frames;
    {
        std::lock_guard lock(mutex);
        content = picture.content;
        if (!content)
            frames = buffer.current();
    }
    // With no decoded picture at hand, as when no window is shown, the buffered frames are decoded
    // here. It takes a decoder of its own, since the player's is only for run(). The last frame
    // that yields a picture counts.
    Decoder own(VxCodec::H264);
    for (const Frame& frame : frames) {
        if (const auto decoded = own.decode(frame))
            content = decoded;
    }
    if (!content)
        return false;
    const QSize size(content->width, content->height);
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    return Scaler().scale(*content, {{}, size}, size).save(&file, "BMP") && writeFile(path, file.data());
}

void VxPlayer::setText(int line, const VxPlayOsd& osd)
{
    if (views.empty())
        return;
    views.front()->texts.insert_or_assign(line, osd);
    views.front()->tellWindow();
}

void VxPlayer::removeText(int line)
{
    if (!views.empty() && views.front()->texts.erase(line))
        views.front()->tellWindow();
}

void VxPlayer::setDraw(VxPlayWnd* window, VxPlayDrawFun draw)
{
    window->view->draw = std::move(draw);
    window->view->tellWindow();
}

void VxPlayer::openSound()
{
    // Declared before the lock, so that the former output, swapped into it, is destroyed only once
    // the mutex is free. The same order serves closeSound(), startTalk() and stopTalk().
    auto opened = std::make_shared<SoundOutput>();
    std::lock_guard lock(mutex);
    if (!closed)
        std::swap(sound, opened);
}

void VxPlayer::closeSound()
{
    std::shared_ptr<SoundOutput> ended;
    std::lock_guard lock(mutex);
    std::swap(sound, ended);
}

bool VxPlayer::startTalk(Microphone::Captured captured)
{
    start();
    openSound();
    auto opened = std::make_unique<Microphone>(std::move(captured));
    if (!opened->isOpen())
        return false;
    std::lock_guard lock(mutex);
    std::swap(microphone, opened);
    return true;
}

void VxPlayer::stopTalk()
{
    closeSound();
    std::unique_ptr<Microphone> ended;
    std::lock_guard lock(mutex);
    std::swap(microphone, ended);
}

bool VxPlayer::startRecord(const QString& path, VxPlayFileType type, Recorder::Failed failed)
{
    return record(path, type, std::make_shared<Recorder::Failed>(std::move(failed)));
}

bool VxPlayer::switchRecord(const QString& path)
{
    std::unique_lock lock(mutex);
    if (!recorder)
        return false;
    const VxPlayFileType type = recordType;
    const SharedFailed failed = recordFailed;
    // record() locks the mutex itself, and a thread cannot lock it twice.
    lock.unlock();
    return record(path, type, failed);
}

bool VxPlayer::record(const QString& path, VxPlayFileType type, const SharedFailed& failed)
{
    // The recorder may report on any thread, and the call reaches the GUI thread later. The
    // callback is held only weakly: once stopRecord() has dropped recordFailed, a report still
    // under way finds nothing to call.
    const auto tell = [failed = std::weak_ptr(failed)](const QString& error) {
        callOnGuiThread([failed, error] {
            if (const auto wanted = failed.lock(); wanted && *wanted)
                (*wanted)(error);
        });
    };
    // Opened before the old one is touched, so that a recording already running goes on if this
    // fails.
    auto next = std::make_unique<Recorder>(path, type, tell);
    if (!next->isOpen())
        return false;
    {
        std::lock_guard lock(mutex);
        if (closed)
            return false;
        // A recording of a recording begins with what is on the screen, not with what has arrived.
        for (const Frame& frame : clock ? buffer.recent() : buffer.newest())
            next->add(frame);
        // Under the same lock as the frames above, so that none from input() or run() is lost
        // between them and the new recorder.
        std::swap(recorder, next);
        recordType = type;
        recordFailed = failed;
    }
    // By now this is the former recorder, if there was one. Finishing waits for the disk, which
    // under the mutex would hold up input() and run().
    if (next)
        next->finish();
    return true;
}

bool VxPlayer::stopRecord()
{
    std::unique_ptr<Recorder> ended;
    {
        std::lock_guard lock(mutex);
        std::swap(recorder, ended);
        recordFailed.reset();
    }
    return ended && ended->finish();
}

std::optional<VxPlayer::milliseconds> VxPlayer::run()
{
    std::unique_lock lock(mutex);
    const milliseconds steady = Clock::steady();
    const milliseconds now = clock ? clock->now() : steady;
    const std::vector<Frame> reached = buffer.advance(now);
    for (const Frame& frame : reached) {
        if (clock && recorder)
            recorder->add(frame);
        if (frame.isPicture())
            playedTime = frame.header.time;
    }
    const double speed = clock ? clock->speed() : 1;
    const auto loudspeaker = paused || speed != 1 ? nullptr : sound;
    // Used after unlocking; the shared pointers keep views and sound alive if they are removed
    // meanwhile.
    const auto targets = views;
    const bool shown = isShown();
    FrameBuffer::Taken next;
    // While paused, the picture stays. When merely hidden it is dropped, as nothing keeps it up to
    // date.
    if (shown && !paused)
        next = buffer.take(!decoder);
    else if (!paused)
        picture = {};
    std::optional<milliseconds> again = next.next ? next.next : buffer.nextDue();
    if (clock) {
        tellClock();
        const qint64 onScreen = next.picture ? next.picture->header.time : picture.time;
        const milliseconds outdated = milliseconds(onScreen / 1000) + recordedGap;
        // After a jump back to where there is none yet.
        const bool isFromLater = until && milliseconds(onScreen / 1000) > now;
        // A picture taken at 10000 ms goes at 12000 if none follows. After a jump back, the one on
        // the screen stays until the first new frame has arrived, as there is no latest frame
        // before that.
        if (picture.content && !next.picture && (now >= outdated || isFromLater)) {
            picture = {};
            lock.unlock();
            for (const auto& view : targets)
                view->clear();
            lock.lock();
        } else if (picture.content || next.picture) {
            // Comes back at that moment even if no frame is due, or the picture would stay too
            // long.
            again = std::min(again.value_or(outdated), outdated);
        }
    }
    Picture latest = picture;
    // Turns the recording's time into that of Clock::steady(), by which the pool wakes. Nothing
    // comes out while the clock is halted.
    if (clock && again)
        again = clock->dueAt(*again);
    const QMargins area = viewArea;
    const bool keep = keepProportions;
    lock.unlock();

    for (const Frame& frame : reached) {
        if (loudspeaker && frame.isSound())
            loudspeaker->play(frame);
    }
    if (!shown) {
        decoder.reset(); // gives its memory back; the buffer has what a new one needs
        return again;
    }
    if (next.picture) {
        if (!decoder)
            decoder.emplace(VxCodec::H264);
        else if (next.restart)
            decoder->restart();
        if (auto content = decoder->decode(*next.picture)) {
            latest = {std::move(content), next.picture->header.time};
            lock.lock();
            picture = latest;
            cameraSize = {latest.content->width, latest.content->height};
            lock.unlock();
        }
        // With the next one due already, or soon, only now and then a picture is worth showing: more than ten
        // a second.
        if (steady - lastShown < milliseconds(next.next ? 80 : speed > 1 ? 40 : 0))
            return again;
    }
    // Not reached by pictures passed over above, so the distance is measured from the last one
    // drawn. With another waiting, one that comes 50 ms later is decoded, since later ones may
    // build on it, but not drawn.
    lastShown = steady;
    // The view area applies to the first window alone; the others get empty margins.
    for (const auto& view : targets) {
        if (latest.content && view->isShown())
            view->show(latest.content, view == targets.front() ? area : QMargins(), keep);
    }
    return again;
}
