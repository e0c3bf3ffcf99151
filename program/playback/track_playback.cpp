#include "program/playback/track_playback.h"

#include <QHBoxLayout>
#include <QLabel>

#include "program/controls/texts.h"
#include "program/playback/map_playback.h"
#include "program/state/track_colors.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

CDlgMngMapPlayback::CDlgMngMapPlayback(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      reader(app.library),
      name(new QLabel),
      time(new QLabel),
      pane(new QWidget),
      map(GisCreateSorvan(pane)),
      recordings(new CMapDlgPlayBack(app, this))
{
    SetBkColor(Theme::bar);
    name->setMinimumWidth(1); // a long name is cut
    time->setStyleSheet(u"color: %1"_s.arg(QColor(Theme::accentText).name()));
    auto title = new QHBoxLayout;
    title->setContentsMargins(10, 2, 8, 2);
    title->addWidget(name, 1);
    title->addWidget(time);
    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addLayout(title);
    column->addWidget(pane, 1);

    GisSetSorvanOpction(map, {.overview = false});
    GisRegisterCallBack(map, {.trackEnded =
                                  [this](const DeviceId&) {
                                      if (current == State::Playing)
                                          StopTrack();
                                  },
                              .trackAlarmChosen =
                                  [this](qint64 moment) {
                                      recordings->PlayRecords(PlatformTime::fromMicroseconds(moment));
                                  }});
    connect(&app.map, &MapChoice::areaChosen, this,
            [this](const MAP_SERVER_INFO& area) { showArea(map, area); });
    GisSetTrackLineSegment(map, ReadTrackColors());

    looking.setInterval(100ms);
    connect(&looking, &QTimer::timeout, this, &CDlgMngMapPlayback::look);
    connect(&reader, &TrackReader::found, this, &CDlgMngMapPlayback::found);
    connect(&reader, &TrackReader::arrived, this, [this](const std::vector<QByteArray>& records) {
        for (const QByteArray& record : records)
            GisInputTrackLineFrame(map, record);
        if (hasPositions() && current == State::Empty)
            enter(State::Ready);
        emit arrived(records);
    });
    connect(&reader, &TrackReader::ended, this, &CDlgMngMapPlayback::onEnded);
    showTime({});
}

void CDlgMngMapPlayback::resizeEvent(QResizeEvent* event)
{
    CCuDialog::resizeEvent(event);
    layout()->activate();
    GisMoveSorvan(map, pane->rect());
}

// --- The track ---

void CDlgMngMapPlayback::RequestTrack(const VideoRequest& next, const RecordPlace& place,
                                      const QDateTime& from, const QDateTime& to)
{
    CloseTrack();
    vehicle = next;
    name->setText(vehicle.PUName);
    recordings->SetChannel(vehicle);
    GisCreateTrackLineInstance(map, makePin());
    reader.start(vehicle, place, from, to);
    emit arrivingChanged(true);
}

/// With its driver and all else that pop-ups tell of a vehicle, but not where it is now.
GIS_CAR_PIN CDlgMngMapPlayback::makePin() const
{
    GIS_CAR_PIN pin;
    if (const auto known = app.fleet.GetCachedAddress(vehicle.PUID))
        pin.base = known->base;
    else if (const auto node = app.devices.GetDeviceNode(vehicle.PUID))
        pin.base.AreaName = node->AreaName;
    pin.gps.PUID = vehicle.PUID;
    pin.label = vehicle.PUName;
    return pin;
}

/// The map has some of the track.
bool CDlgMngMapPlayback::hasPositions() const
{
    return GisGetCurTrackLinePlayedTime(map) > 0;
}

void CDlgMngMapPlayback::onEnded(TrackReader::End how, VodResult reason)
{
    emit arrivingChanged(false);
    GisInputTrackLineFrame(map, {});
    if (hasPositions() && current == State::Empty)
        enter(State::Ready);
    constexpr quint32 noTrack = 1226, notWhole = 1800;
    if (how == TrackReader::End::Failed)
        app.failures.tell(vehicle.PUName,
                          hasPositions() ? notWhole : positionFailureText(reason, app.devices, vehicle));
    else if (!hasPositions())
        app.ShowNote(NoteKind::Notice, vehicle.PUName + u'\n' + LoadText(noTrack));
}

void CDlgMngMapPlayback::CloseTrack()
{
    reader.stop();
    emit arrivingChanged(false);
    GisDestroyTrackLineInstance(map);
    speed = VxPlayMode::Normal;
    name->clear();
    showTime({});
    enter(State::Empty);
}

void CDlgMngMapPlayback::ApplyTrackColors(const GIS_TRACK_SEGMENT& colors)
{
    GisSetTrackLineSegment(map, colors);
}

// --- Playing ---

void CDlgMngMapPlayback::enter(State next)
{
    if (next == State::Playing)
        looking.start();
    else
        looking.stop();
    if (next == State::Ready || next == State::Empty)
        awaited.reset();
    if (std::exchange(current, next) != next)
        emit stateChanged();
}

void CDlgMngMapPlayback::PlayTrack()
{
    if (current == State::Ready)
        GisPlayTrackLine(map);
    if (current != State::Ready && current != State::Paused)
        return;
    GisSetTrackLinePlayMode(map, int(speed));
    enter(State::Playing);
    look();
}

void CDlgMngMapPlayback::PauseTrack()
{
    if (current != State::Playing)
        return;
    GisSetTrackLinePlayMode(map, int(VxPlayMode::Pause));
    enter(State::Paused);
}

/// More of it may still arrive.
void CDlgMngMapPlayback::StopTrack()
{
    if (current != State::Playing && current != State::Paused)
        return;
    GisStopTrackLine(map);
    speed = VxPlayMode::Normal;
    enter(State::Ready);
    showTime({});
}

void CDlgMngMapPlayback::SeekTrack(const QDateTime& moment)
{
    if (current == State::Empty)
        return;
    if (current == State::Ready)
        GisPlayTrackLine(map);
    enter(State::Playing); // a moment after the last position ends it again
    GisSetTrackLinePlayMode(map, int(speed));
    const bool hasMoved = GisSetCurTrackLinePlayedTime(map, PlatformTime::toMicroseconds(moment));
    if (!hasMoved && reader.isRunning())
        awaited = {moment, GisGetCurTrackLinePlayedTime(map)};
    else
        awaited.reset();
    if (current == State::Playing)
        look();
}

void CDlgMngMapPlayback::SetPlayMode(VxPlayMode mode)
{
    speed = mode;
    if (current == State::Playing)
        GisSetTrackLinePlayMode(map, int(speed));
}

void CDlgMngMapPlayback::FollowVideo(const std::optional<QDateTime>& moment)
{
    if (!moment) {
        GisStopTrackLine(map);
        return showTime({});
    }
    const QDateTime second = moment->addMSecs(-moment->time().msec());
    if ((current == State::Empty && !reader.isRunning()) || shown == second)
        return;
    // It waits at the last position when the pictures go on.
    GisFollowTrackLine(map, PlatformTime::toMicroseconds(second));
    showTime(second);
}

void CDlgMngMapPlayback::look()
{
    const qint64 played = GisGetCurTrackLinePlayedTime(map);
    if (awaited && awaited->standing != played)
        awaited.reset();
    const QDateTime now = awaited ? awaited->moment : PlatformTime::fromMicroseconds(played);
    const QDateTime second = now.addMSecs(-now.time().msec());
    if (shown == second)
        return;
    showTime(second);
    emit timeChanged(second);
}

void CDlgMngMapPlayback::showTime(const std::optional<QDateTime>& moment)
{
    const bool wasShown = std::exchange(shown, moment).has_value();
    time->setText(moment ? PlatformTime::format(*moment) : u"0000-00-00 00:00:00"_s);
    if (wasShown && !moment)
        emit timeChanged({});
}
