#include "program/playback/playback_window.h"

#include "program/controls/texts.h"
#include "program/state/media_path.h"
#include "program/views/picture_surface.h"
#include "support/base/text.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr quint32 notRecorded = 2590;
}

CDlgPlayBack::CDlgPlayBack(CDunmarrowApp& app, RecordedChannel& channel)
    : CDlgPlayBack(app, channel, new PlayerSurface)
{
}

CDlgPlayBack::CDlgPlayBack(CDunmarrowApp& app, RecordedChannel& channel, PlayerSurface* view)
    : GridWindow(view), app(app), recorded(channel), view(view)
{
    SetMovable(false); // it has a row of its own in the time line
    recorded.setWindow(&view->pictures());
    connect(&recorded, &RecordedChannel::stateChanged, this, &CDlgPlayBack::showState);
    connect(&recorded, &RecordedChannel::playedTimeChanged, this, &CDlgPlayBack::updateStrip);
    connect(&recorded, &RecordedChannel::clipEnded, this, &CDlgPlayBack::tellClip);
    regainedNote.setSingleShot(true);
    regainedNote.setInterval(3s);
    connect(&regainedNote, &QTimer::timeout, this, &CDlgPlayBack::updateStrip);
    connect(&recorded, &RecordedChannel::regained, this, [this] {
        regainedNote.start();
        updateStrip();
    });
    const auto followSettings = [this] { recorded.setKeepProportions(this->app.settings.RealSize); };
    connect(&app, &CDunmarrowApp::settingsChanged, this, followSettings);
    followSettings();
    showState();
}

void CDlgPlayBack::ReloadTexts()
{
    showState();
}

// --- How it goes ---

void CDlgPlayBack::ShowSearch()
{
    view->say(PictureSurface::Note::Waiting, LoadText(1507));
}

void CDlgPlayBack::SetBeyondRecordings(bool beyond)
{
    if (std::exchange(isBeyond, beyond) != beyond && recorded.state() == RecordedChannel::State::Ready)
        showState();
}

void CDlgPlayBack::SetAdvising(bool advises)
{
    if (std::exchange(isAdvising, advises) != advises)
        showState();
}

void CDlgPlayBack::showState()
{
    using Note = PictureSurface::Note;
    using State = RecordedChannel::State;
    switch (recorded.state()) {
    case State::Empty:
        showNothing();
        break;
    case State::Ready:
        if (isBeyond)
            view->say(Note::Waiting, LoadText(notRecorded));
        else
            view->say(Note::Idle);
        break;
    case State::Opening:
        if (view->pictures().hasPicture())
            view->say(Note::None); // the last one stays during a jump
        else
            view->say(Note::Waiting, LoadText(1507));
        break;
    case State::Playing:
    case State::Ended:
        view->say(Note::None);
        break;
    case State::Gap:
        view->say(Note::Waiting, LoadText(notRecorded));
        break;
    case State::Waiting:
        view->say(Note::Trouble, LoadText(1515));
        break;
    case State::Lost:
        view->say(Note::Trouble, LoadText(60));
        break;
    case State::Failed:
        view->say(Note::Trouble, LoadText(failureText(recorded.failure())));
        break;
    }
    updateStrip();
}

/// Why the channel has nothing to play.
void CDlgPlayBack::showNothing()
{
    const RecordSearch::Recordings& found = recorded.recordings();
    if (found.channel.GUID.isEmpty())
        return view->say(PictureSurface::Note::Idle, {}, isAdvising ? LoadText(1513) : QString());
    if (found.result != VodResult::Ok)
        return view->say(PictureSurface::Note::Trouble, LoadText(failureText(found.result)));
    const bool isSubStream = found.channel.GUType == ChannelType::SubStream;
    view->say(PictureSurface::Note::Waiting, LoadText(279),
              LoadText(280) + LoadText(isSubStream ? 282 : 281));
}

void CDlgPlayBack::writeStrip(StripWriter& strip) const
{
    if (!isPlaying())
        return strip.write(LoadText(56) + QString::number(index() + 1), nameColour());
    if (!recorded.clip().isEmpty())
        strip.drawRecordingDot();
    strip.write(GetVideoRequest().GUName, nameColour());
    if (const QDateTime time = recorded.playedTime(); time.isValid())
        strip.write(PlatformTime::format(time), Theme::secondText);
    if (regainedNote.isActive())
        strip.write(LoadText(61), Theme::text);
}

// --- What the operator keeps ---

void CDlgPlayBack::ToggleClipRecording()
{
    if (!recorded.clip().isEmpty())
        return recorded.stopClip();
    const RecordFileType type = app.settings.FileType;
    const QString path = NewPlaybackClipPath(app.settings.CutRecord, GetVideoRequest().GUID, index() + 1,
                                             LoadText(type == RecordFileType::Avi ? 40 : 39));
    const QString& name = GetVideoRequest().GUName;
    if (!path.isEmpty() && recorded.startClip(path, VxPlayFileType(type)))
        clip = app.deliveries.begin(fillText(LoadText(2746), {name}));
    else
        app.failures.tell(name, 1516);
    updateStrip();
    emit clipChanged();
}

/// By now the window may belong to another camera, or to none.
void CDlgPlayBack::tellClip(const QString& camera, const QString& path, bool complete)
{
    if (recorded.clip().isEmpty())
        clip.reset();
    if (complete)
        app.ShowNote(NoteKind::Notice, LoadText(240) + camera + u'\n' + LoadText(699) + path);
    else
        app.failures.tell(camera, [path] { return LoadText(1516) + u'\n' + path; });
    updateStrip();
    emit clipChanged();
}

void CDlgPlayBack::CaptureSnapshot()
{
    const QString path = TakePlaybackSnapshotPath(app.settings.Capture, GetVideoRequest().GUID, index() + 1);
    const auto tell = [&app = app, path, name = GetVideoRequest().GUName](bool written) {
        if (written)
            app.ShowNote(NoteKind::Snapshot, path);
        else
            app.failures.tell(name, 153);
    };
    if (path.isEmpty())
        tell(false);
    else
        recorded.snapshot(path, tell);
}
