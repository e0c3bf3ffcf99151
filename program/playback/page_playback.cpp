/*
 * Joins search pane, map, video windows, tool bar and time line into one page. A request from the
 * left pane goes through PlayChannel(), which clears the old result and starts the search for
 * track and recordings; the answers fill the windows and the rows of the time line. Two things can
 * set the pace: the group of recordings, which the vehicle on the map then follows, or the track
 * by itself. isTrackAlone() tells which of them it is, and play, pause, speed and the state of the
 * buttons depend on it. Signals of both sides come back to showState(), which brings the tool bar
 * up to date.
 */
#include "program/playback/page_playback.h"

#include <QDragEnterEvent>
#include <QHBoxLayout>
#include <QSplitter>

#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/playback/track_colours.h"
#include "program/state/track_colors.h"
#include "program/views/dragged_node.h"
#include "program/views/left_splitter.h"
#include "program/views/top_title.h"
#include "support/base/seam.h"

// Members are built in the order of their declaration in the class, so the recordings exist before
// the windows that take them, and the left pane before its splitter.
CPagePlayback::CPagePlayback(CDunmarrowApp& app)
    : app(app),
      recordings(app.library),
      search(app.library),
      leftPane(new CLeftPlayBack(app)),
      splitter(new CDlgLeftSplliter(leftPane)),
      title(new CTopTitleDlg(CPage::RecordPlayback)),
      panes(new QSplitter),
      trackPane(new CDlgMngMapPlayback(app)),
      windows(new CMngPlayBack(app, recordings)),
      toolBar(new CToolbarPlayBack),
      bottomPane(new CBottomPlayBack(app)),
      colours(new CDlgLocus(this))
{
    panes->addWidget(trackPane);
    panes->addWidget(windows);
    panes->setChildrenCollapsible(false);
    panes->setHandleWidth(5);
    panes->setAcceptDrops(true);
    // Drag events of the splitter come to eventFilter() of the page, so one place serves map and
    // windows.
    panes->installEventFilter(this);
    auto column = new QVBoxLayout;
    column->setSpacing(0);
    column->addWidget(title);
    column->addWidget(panes, 1);
    column->addWidget(toolBar);
    column->addWidget(bottomPane);
    auto row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    row->addWidget(leftPane);
    row->addWidget(splitter);
    row->addLayout(column, 1);

    // Changing the mode ends what plays, so the operator is asked first if a video or the track is
    // playing or paused. On a refusal the mode stays as it was.
    connect(title, &CTopTitleDlg::modeChosen, this, [this](int chosen) {
        const bool isPlaying = HasOpenVideo() || isTrackOnItsWay();
        if (!isPlaying || showMessage(LoadText(1229), LoadText(1209), MessageKind::Question))
            SetMode(Mode(chosen));
    });
    connect(leftPane, &SearchPane::wanted, this, &CPagePlayback::PlayChannel);
    connect(leftPane, &SearchPane::nothingSelected, this,
            [] { showMessage(LoadText(1231), LoadText(1209), MessageKind::Notice); });
    connect(windows, &CMngPlayBack::selectionChanged, this, &CPagePlayback::showSelected);
    for (int i = 0; i < RecordGroup::Size; ++i)
        connect(windows->GetGridWindow(i), &CDlgPlayBack::clipChanged, this, &CPagePlayback::showSelected);
    connect(toolBar, &CToolbarPlayBack::pressed, this, &CPagePlayback::onToolBar);
    connect(toolBar, &CToolbarPlayBack::modeChosen, this, [this](VxPlayMode speed) {
        isTrackAlone() ? trackPane->SetPlayMode(speed) : recordings.setMode(speed);
    });
    // The parameter of the constructor hides the member of the same name, so the lambda, which
    // outlives the constructor, reaches the member through this.
    const auto followSettings = [this] { toolBar->SetCollapsed(!this->app.settings.ShowBottom); };
    connect(&app, &CDunmarrowApp::settingsChanged, this, followSettings);
    followSettings();
    connectGroup();
    connectTrack();
    // Comes last because it clears and rearranges the panes, and needs them all in place and
    // connected.
    SetMode(Track);
    ReloadTexts();
}

// What was found is cleared while the old mode still holds, as showFound() empties the rows of the
// windows only in a mode that shows recordings. With the new mode set first, a change to Track
// would leave them out.
void CPagePlayback::SetMode(Mode next)
{
    clearFound();
    mode = next;
    title->SetMode(mode);
    trackPane->setVisible(showsTrack());
    windows->setVisible(showsRecordings());
    panes->setSizes({panes->width() / 2, panes->width() / 2}); // one that was hidden had none
    toolBar->ShowTrackButtons(showsTrack(), app.settings.clientMode != ClientMode::SingleMap);
    bottomPane->SetRows(showsTrack(), showsRecordings());
    bottomPane->ShowTrackTab(showsTrack());
    leftPane->SetSearchMode(showsTrack(), showsRecordings());
    if (!showsTrack())
        colours->hide();
    showSelected();
}

void CPagePlayback::connectGroup()
{
    CRecordTimeCtrl& line = bottomPane->timeLine();
    // A track that goes by itself is left alone here, for instance after a seek beyond the last
    // recording has stopped the group. In other cases the group has the lead, and a run of the
    // track's own ends. If no video is open after that, time line and vehicle lose their moment.
    connect(&recordings, &RecordGroup::stateChanged, this, [this] {
        showState();
        if (isTrackOnItsWay() && isTrackAlone())
            return;
        trackPane->StopTrack();
        if (showsRecordings() && !HasOpenVideo()) {
            bottomPane->SetCurrentTime({});
            trackPane->FollowVideo({});
        }
    });
    // The group is the clock for both: the time line shows its time and the vehicle moves to where
    // it was then.
    connect(&recordings, &RecordGroup::timeChanged, this, [this](const QDateTime& time) {
        bottomPane->SetCurrentTime(time);
        if (showsTrack())
            trackPane->FollowVideo(time);
    });
    // The row is ignored, as a click in one of them moves everything to that time.
    connect(&line, &CRecordTimeCtrl::timeChosen, this, [this](int, const QDateTime& time) { seek(time); });
    // Rows above that of window 0 belong to no window. If window 0 has row 1, a click on row 3
    // selects window 2.
    connect(&line, &CRecordTimeCtrl::rowSelected, this, [this](int row) {
        if (row >= bottomPane->rowOfWindow(0))
            windows->SelectWindow(row - bottomPane->rowOfWindow(0));
    });
}

void CPagePlayback::connectTrack()
{
    connect(trackPane, &CDlgMngMapPlayback::stateChanged, this, &CPagePlayback::showState);
    // With a video open, the time line gets its time from the group, so that of the track must not
    // interfere.
    connect(trackPane, &CDlgMngMapPlayback::timeChanged, this, [this](const std::optional<QDateTime>& time) {
        if (!HasOpenVideo())
            bottomPane->SetCurrentTime(time);
    });
    // Row 0 is that of the track.
    connect(trackPane, &CDlgMngMapPlayback::found, this, [this](const std::vector<RecordFileInfo>& pieces) {
        bottomPane->timeLine().SetSegments(0, pieces);
    });
    connect(trackPane, &CDlgMngMapPlayback::arrived, bottomPane, &CBottomPlayBack::addRecords);
    connect(bottomPane, &CBottomPlayBack::timeChosen, this, &CPagePlayback::seek);
    TrackAddresses& addresses = bottomPane->positions().addresses();
    // The state passes from the map through the addresses to the button: there is no export while
    // positions are still arriving.
    connect(trackPane, &CDlgMngMapPlayback::arrivingChanged, &addresses, &TrackAddresses::setArriving);
    connect(&addresses, &TrackAddresses::arrivingChanged, this, [this, &addresses] {
        toolBar->button(CToolbarPlayBack::Export)->setEnabled(!addresses.isArriving());
    });
    connect(&addresses, &TrackAddresses::runningChanged, this, [this, &addresses] {
        toolBar->button(CToolbarPlayBack::Addresses)->SetSelected(addresses.isRunning());
    });
    // The colours apply to track and speed curve even if they can't be written; the operator then
    // gets the message with the error.
    connect(colours, &CDlgLocus::confirmed, this, [this](const GIS_TRACK_SEGMENT& colors) {
        trackPane->ApplyTrackColors(colors);
        bottomPane->speedCurve().SetInfo(colors);
        if (QString error; !WriteTrackColors(colors, &error))
            showMessage(LoadText(1407) + error, LoadText(1209), MessageKind::Notice);
    });
}

// A paused track counts as well, since it still holds a moment from which it can go on.
bool CPagePlayback::isTrackOnItsWay() const
{
    return trackPane->state() == RecordGroup::State::Playing ||
           trackPane->state() == RecordGroup::State::Paused;
}

/// Also when recordings were found late, and end before the moment that it has come to.
bool CPagePlayback::isTrackAlone() const
{
    // With both shown, the track is alone if no video is open and either there are no recordings
    // or it is already moving. If both were found and both are stopped, the answer is no, so Play
    // starts the recordings and the vehicle follows them.
    return mode == Track || (mode == TrackAndRecordings && !HasOpenVideo() &&
                             (recordings.state() == RecordGroup::State::Empty || isTrackOnItsWay()));
}

/// With a track, there is something to see at moments without recordings, too.
void CPagePlayback::seek(const QDateTime& time)
{
    // Recordings take the time if there is no track, or if it lies before their end. If they end
    // at 10:00, a click at 10:30 goes to the track when there is one, else to the recordings,
    // which then get Gap::Skip instead of Gap::Stay.
    const bool hasTrack = trackPane->state() != RecordGroup::State::Empty;
    const bool hasRecordings = recordings.state() != RecordGroup::State::Empty;
    if (hasRecordings && (!hasTrack || time < recordings.span().second))
        return recordings.seek(time, hasTrack ? RecordGroup::Gap::Stay : RecordGroup::Gap::Skip);
    // Stopped before the track moves: with both shown, isTrackAlone() is false as long as a video
    // is open, and the buttons would go on speaking to the recordings.
    recordings.stop();
    trackPane->SeekTrack(time);
}

// Buttons and speed are taken from whichever has the lead, so this has to run after each change of
// state, mode or selected window.
void CPagePlayback::showState()
{
    const bool isTrack = isTrackAlone();
    const bool hasCamera = windows->GetSelectedWindow()->isPlaying();
    toolBar->EnableButtons(isTrack ? trackPane->state() : recordings.state(), !isTrack && hasCamera);
    toolBar->SetPlayMode(isTrack ? trackPane->mode() : recordings.mode());
    // All windows are told, not just the selected one, because the track has left the recordings
    // of the whole group behind.
    for (int i = 0; i < RecordGroup::Size; ++i)
        windows->GetGridWindow(i)->SetBeyondRecordings(isTrack && isTrackOnItsWay());
}

// --- The search ---

void CPagePlayback::PlayChannel(const VideoRequest& device)
{
    // All checks come before clearFound(), so a refused request leaves what is shown untouched. An
    // open video refuses it too and has to be stopped first; a track that plays by itself does
    // not, and is closed with the rest.
    if (!device.may(DeviceRight::Playback)) {
        showMessage(LoadText(1223), LoadText(1209), MessageKind::Notice);
        return;
    }
    if (HasOpenVideo())
        return app.ShowNote(NoteKind::Notice, LoadText(274));
    // An empty span is refused like a reversed one: from 10:00 to 10:00 gives the message.
    const QDateTime from = leftPane->from(), to = leftPane->to();
    if (from >= to) {
        showMessage(LoadText(729), LoadText(1209), MessageKind::Notice);
        return;
    }
    // A request for the track can do without cameras. Without the track there must be at least
    // one, and the message depends on whether nothing at all was ticked or the device has no
    // fitting camera.
    if (!leftPane->wantsTrack() && leftPane->cameras(device).empty()) {
        constexpr quint32 tickOne = 2591, noCamera = 1255;
        showMessage(LoadText(leftPane->wantsNothing() ? tickOne : noCamera), LoadText(1209),
                    MessageKind::Notice);
        return;
    }
    // This resets the bottom pane, so time range and vehicle name are set after it.
    clearFound();
    bottomPane->SetTimeRange(from.date(), to.date());
    bottomPane->SetVehicleName(device.PUName);
    if (leftPane->wantsTrack())
        trackPane->RequestTrack(device, leftPane->place(), from, to);
    if (showsRecordings())
        findRecordings(device, from, to);
}

// The window of a camera is its position among all cameras of the device, not among those chosen.
// Of A, B, C and D with B and D chosen, windows 1 and 3 are used and the others stay empty. The
// chosen cameras have to come from that same list, as the position picks the window.
void CPagePlayback::findRecordings(const VideoRequest& device, const QDateTime& from, const QDateTime& to)
{
    const std::vector<VideoRequest> cameras = leftPane->cameras(device);
    // Each has a window of its own, whatever is chosen besides.
    const std::vector<VideoRequest> all =
        ChooseCameras(app.devices.GetDeviceNodes(device.PUID), app.settings.StreamType);
    // Holds a copy of the list, since it is used again when the answer arrives and this method has
    // long returned.
    const auto windowOf = [all](const VideoRequest& camera) {
        return size_t(std::ranges::find(all, camera.GUID, &VideoRequest::GUID) - all.begin());
    };
    for (const VideoRequest& camera : cameras)
        windows->GetGridWindow(int(windowOf(camera)))->ShowSearch();
    // The place is kept as it was at the search, because the choice at the left may have changed
    // by the time of the answer. Each answer replaces the content of all windows.
    const auto show = [this, windowOf,
                       place = leftPane->place()](const std::vector<RecordSearch::Recordings>& channels) {
        Found found;
        for (const RecordSearch::Recordings& channel : channels)
            found[windowOf(channel.channel)] = channel;
        showFound(found, place);
        const auto moment = trackPane->moment();
        // Read before the seek, as the change of state of the group can stop the track and the
        // pause would be lost.
        const bool isPaused = trackPane->state() == RecordGroup::State::Paused;
        // Recordings that arrive while the track is moving take over at its moment, if they reach
        // that far. With recordings until 11:00, a track at 10:05 hands over and one at 11:20 goes
        // on by itself.
        if (isTrackOnItsWay() && moment && *moment < recordings.span().second) {
            recordings.seek(*moment, RecordGroup::Gap::Stay); // the operator did not wait for them
            if (isPaused)
                recordings.pause();
        }
        if (!channels.empty() && !windows->GetSelectedWindow()->isPlaying()) {
            windows->ShowOneWindow(-1); // an empty one would hide the others
            windows->SelectWindow(int(windowOf(channels.front().channel)));
        }
    };
    search.findFiles(cameras, leftPane->place(), from, to, show);
}

// The search is cancelled first, as its answer would fill the windows again. The recordings stop
// before showFound() takes their channels away.
void CPagePlayback::clearFound()
{
    search.cancel();
    recordings.stop();
    showFound({}, {});
    trackPane->CloseTrack();
    bottomPane->ResetContent();
    bottomPane->timeLine().ClearSegments();
}

/// A vehicle can be dropped on map and windows. It is selected in the device tree, too.
bool CPagePlayback::eventFilter(QObject* watched, QEvent* event)
{
    // Qt delivers a drop only after an accepted drag, so anything but a known node of the device
    // tree is turned away here. The drop itself needs no data: it opens what is selected in the
    // tree.
    if (event->type() == QEvent::DragEnter) {
        auto drag = static_cast<QDragEnterEvent*>(event);
        drag->setAccepted(draggedNode(drag->mimeData(), app.devices).has_value());
        return true;
    }
    if (event->type() == QEvent::Drop)
        leftPane->OpenSelected();
    return CPage::eventFilter(watched, event);
}

/// Windows without a channel are emptied.
void CPagePlayback::showFound(const Found& found, const RecordPlace& place)
{
    for (int i = 0; i < RecordGroup::Size; ++i) {
        recordings.channel(i).assign(found[size_t(i)], place);
        if (showsRecordings())
            bottomPane->timeLine().SetSegments(bottomPane->rowOfWindow(i), found[size_t(i)].files);
    }
    // True if no window has a channel, as after clearFound(); a single camera, in whichever
    // window, makes it false.
    windows->GetGridWindow(0)->SetAdvising(std::ranges::all_of(
        found, [](const RecordSearch::Recordings& channel) { return channel.channel.GUID.isEmpty(); }));
    showSelected();
}

// Paused video counts as open. The track does not count, so callers that care about it ask
// isTrackOnItsWay() as well.
bool CPagePlayback::HasOpenVideo() const
{
    return recordings.state() == RecordGroup::State::Playing ||
           recordings.state() == RecordGroup::State::Paused;
}

void CPagePlayback::StopAllVideo()
{
    recordings.stop();
    trackPane->StopTrack();
}

// --- Commands ---

void CPagePlayback::showSelected()
{
    // Must run when another window is selected or its clip changes, since sound, clip and row on
    // the time line belong to one window.
    CDlgPlayBack* selected = windows->GetSelectedWindow();
    if (showsRecordings())
        bottomPane->timeLine().SelectRow(bottomPane->rowOfWindow(selected->index()));
    toolBar->ShowSoundControls(selected->isPlaying() && selected->channel().maySound());
    toolBar->SetClipping(!selected->channel().clip().isEmpty());
    showState();
}

void CPagePlayback::onToolBar(CToolbarPlayBack::Command command)
{
    switch (command) {
    case CToolbarPlayBack::Play:
        return isTrackAlone() ? trackPane->PlayTrack() : recordings.play();
    case CToolbarPlayBack::Pause:
        return isTrackAlone() ? trackPane->PauseTrack() : recordings.pause();
    // Stops both, whichever has the lead.
    case CToolbarPlayBack::Stop:
        return StopAllVideo();
    case CToolbarPlayBack::Clip:
        return windows->GetSelectedWindow()->ToggleClipRecording();
    case CToolbarPlayBack::Snapshot:
        return windows->GetSelectedWindow()->CaptureSnapshot();
    case CToolbarPlayBack::Download:
        return openDownload();
    case CToolbarPlayBack::FullScreen:
        emit toggleFullScreen();
        return;
    case CToolbarPlayBack::Addresses: {
        TrackAddresses& addresses = bottomPane->positions().addresses();
        return addresses.isRunning() ? addresses.stop() : addresses.start();
    }
    case CToolbarPlayBack::Export:
        return bottomPane->ExportGps();
    case CToolbarPlayBack::Colours:
        return chooseColours();
    case CToolbarPlayBack::Sound:
        // The button shows what the windows report after the switch, not what was asked of them.
        windows->SetSoundSwitch(!windows->IsSoundEnabled());
        return toolBar->SetSound(windows->IsSoundEnabled());
    case CToolbarPlayBack::Collapse:
        // The tool bar is not folded here: the signal reaches the handler set up in the
        // constructor, which follows the setting wherever it was changed.
        app.settings.ShowBottom = !app.settings.ShowBottom;
        emit app.settingsChanged();
        return;
    case CToolbarPlayBack::Commands:
        return;
    }
}

void CPagePlayback::chooseColours()
{
    // Loaded only while the dialog is hidden, or a second press of the button would overwrite
    // choices not yet confirmed.
    if (!colours->isVisible())
        colours->LoadColorSettings(ReadTrackColors());
    colours->show();
    colours->raise();
}

void CPagePlayback::openDownload()
{
    CDlgPlayBack* selected = windows->GetSelectedWindow();
    if (!selected->isPlaying())
        return;
    // A reference to the entry, so that a new dialog is stored in the array. Each window gets its
    // own at first use and keeps it; the page is its parent.
    CRecFileDownDlg*& dialog = downloads[size_t(selected->index())];
    if (!dialog)
        dialog = new CRecFileDownDlg(app, this);
    // The span proposed runs from the start of the first file to the end of the last, which relies
    // on their order in time. Without files it is the span chosen at the left.
    const RecordSearch::Recordings& found = selected->channel().recordings();
    const bool isEmpty = found.files.empty();
    if (!dialog->download().isRunning()) // else the operator wants to see how far it is
        dialog->Prepare(found.channel, selected->channel().place(),
                        isEmpty ? leftPane->from() : found.files.front().start,
                        isEmpty ? leftPane->to() : found.files.back().end);
    dialog->show();
    dialog->raise();
}

// --- The page ---

void CPagePlayback::SetFullView(bool full)
{
    bottomPane->FinishSlide();
    splitter->SetFullView(full);
    title->setVisible(!full);
    toolBar->setVisible(!full);
    bottomPane->setVisible(!full);
    windows->SetFullView(full);
    colours->hide();
}

// Playback goes on while the page is hidden; only the dialog of the colours is put away.
void CPagePlayback::OnShowPage(bool shown)
{
    if (!shown)
        colours->hide();
}

void CPagePlayback::ClosePage()
{
    bottomPane->FinishSlide();
    ResetContent();
    colours->hide();
}

void CPagePlayback::ReloadTexts()
{
    title->SetTitle(LoadText(654));
}

void CPagePlayback::ResetContent()
{
    // Entries are null for windows whose download dialog was never opened.
    clearFound();
    for (CRecFileDownDlg* dialog : downloads) {
        if (dialog)
            dialog->close();
    }
}
