#include "program/playback/page_playback.h"

#include <QHBoxLayout>

#include "program/controls/platform_day.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/views/left_splitter.h"
#include "program/views/top_title.h"
#include "support/base/seam.h"

namespace {
enum Mode
{
    Track = 1,
    Recordings,
    TrackAndRecordings
};
} // namespace

CPagePlayback::CPagePlayback(CDunmarrowApp& app)
    : app(app),
      recordings(app.library),
      search(app.library),
      leftPane(new CLeftPlayBack(app)),
      splitter(new CDlgLeftSplliter(leftPane)),
      title(new CTopTitleDlg(CPage::RecordPlayback)),
      windows(new CMngPlayBack(app, recordings)),
      toolBar(new CToolbarPlayBack),
      bottomPane(new CBottomPlayBack(app))
{
    title->SetMode(Recordings);
    for (const Mode mode : {Track, TrackAndRecordings}) // playing tracks is still to come
        title->EnableMode(mode, false);
    auto column = new QVBoxLayout;
    column->setSpacing(0);
    column->addWidget(title);
    column->addWidget(windows, 1);
    column->addWidget(toolBar);
    column->addWidget(bottomPane);
    auto row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    row->addWidget(leftPane);
    row->addWidget(splitter);
    row->addLayout(column, 1);

    connect(leftPane, &SearchPane::open, this, &CPagePlayback::PlayChannel);
    connect(leftPane, &SearchPane::nothingSelected, this,
            [] { showMessage(LoadText(1231), LoadText(1209), MessageKind::Notice); });
    connect(windows, &CMngPlayBack::deviceDropped, leftPane, &SearchPane::OpenSelected);
    connect(windows, &CMngPlayBack::selectionChanged, this, &CPagePlayback::showSelected);
    for (int i = 0; i < RecordGroup::Size; ++i)
        connect(windows->GetGridWindow(i), &CDlgPlayBack::clipChanged, this, &CPagePlayback::showSelected);
    connect(toolBar, &CToolbarPlayBack::pressed, this, &CPagePlayback::onToolBar);
    connect(toolBar, &CToolbarPlayBack::modeChosen, &recordings, &RecordGroup::setMode);
    const auto followSettings = [this] { toolBar->SetCollapsed(!this->app.settings.ShowBottom); };
    connect(&app, &CDunmarrowApp::settingsChanged, this, followSettings);
    followSettings();
    connectGroup();
    ReloadTexts();
}

void CPagePlayback::connectGroup()
{
    CRecordTimeCtrl& line = bottomPane->timeLine();
    connect(&recordings, &RecordGroup::stateChanged, this, [this, &line] {
        toolBar->EnableButtons(recordings.state());
        toolBar->SetPlayMode(recordings.mode());
        if (!HasOpenVideo())
            line.SetRowTime(0, std::nullopt);
    });
    connect(&recordings, &RecordGroup::timeChanged, this, [this, &line](const QDateTime& time) {
        line.SetRowTime(0, time);
        for (int i = 0; i < RecordGroup::Size; ++i)
            windows->GetGridWindow(i)->update();
    });
    connect(&line, &CRecordTimeCtrl::timeChosen, this, [this](int, const QDateTime& time) {
        if (recordings.state() != RecordGroup::State::Empty)
            recordings.seek(time);
    });
    connect(&line, &CRecordTimeCtrl::rowSelected, windows, &WindowGrid::SelectWindow);
}

// --- Recordings ---

void CPagePlayback::PlayChannel(const VideoRequest& device)
{
    if (!device.may(DeviceRight::Playback)) {
        showMessage(LoadText(1223), LoadText(1209), MessageKind::Notice);
        return;
    }
    if (HasOpenVideo())
        return app.ShowNote(NoteKind::Notice, LoadText(274));
    const std::vector<VideoRequest> cameras = leftPane->cameras(device);
    if (cameras.empty()) {
        showMessage(LoadText(1255), LoadText(1209), MessageKind::Notice);
        return;
    }
    const QDateTime from = leftPane->from(), to = leftPane->to();
    if (from >= to) {
        showMessage(LoadText(729), LoadText(1209), MessageKind::Notice);
        return;
    }
    showFound({}, {});
    bottomPane->timeLine().SetTimeRange(from.date(), to.date());
    for (size_t i = 0; i < cameras.size(); ++i)
        windows->GetGridWindow(int(i))->ShowSearch();
    search.findFiles(cameras, leftPane->place(), from, to,
                     [this, place = leftPane->place()](const std::vector<RecordSearch::Recordings>& found) {
                         showFound(found, place);
                         if (!windows->GetSelectedWindow()->isPlaying()) {
                             windows->ShowOneWindow(-1); // an empty one would hide the others
                             windows->SelectWindow(0);
                         }
                     });
}

/// Windows without a channel are emptied.
void CPagePlayback::showFound(const std::vector<RecordSearch::Recordings>& found, const RecordPlace& place)
{
    for (int i = 0; i < RecordGroup::Size; ++i) {
        const bool isFound = size_t(i) < found.size();
        const RecordSearch::Recordings channel = isFound ? found[size_t(i)] : RecordSearch::Recordings();
        recordings.channel(i).assign(channel, place);
        bottomPane->timeLine().SetSegments(i, channel.files);
    }
    showSelected();
}

bool CPagePlayback::HasOpenVideo() const
{
    return recordings.state() == RecordGroup::State::Playing ||
           recordings.state() == RecordGroup::State::Paused;
}

// --- Commands ---

void CPagePlayback::showSelected()
{
    CDlgPlayBack* selected = windows->GetSelectedWindow();
    bottomPane->timeLine().SelectRow(selected->index());
    toolBar->ShowSoundControls(selected->isPlaying() && selected->channel().maySound());
    toolBar->SetClipping(!selected->channel().clip().isEmpty());
}

void CPagePlayback::onToolBar(CToolbarPlayBack::Command command)
{
    switch (command) {
    case CToolbarPlayBack::Play:
        return recordings.play();
    case CToolbarPlayBack::Pause:
        return recordings.pause();
    case CToolbarPlayBack::Stop:
        return recordings.stop();
    case CToolbarPlayBack::Clip:
        return windows->GetSelectedWindow()->ToggleClipRecording();
    case CToolbarPlayBack::Snapshot:
        return windows->GetSelectedWindow()->CaptureSnapshot();
    case CToolbarPlayBack::Download:
        return openDownload();
    case CToolbarPlayBack::FullScreen:
        emit toggleFullScreen();
        return;
    case CToolbarPlayBack::Sound:
        windows->SetSoundSwitch(!windows->IsSoundEnabled());
        return toolBar->SetSound(windows->IsSoundEnabled());
    case CToolbarPlayBack::Collapse:
        app.settings.ShowBottom = !app.settings.ShowBottom;
        emit app.settingsChanged();
        return;
    case CToolbarPlayBack::Commands:
        return;
    }
}

void CPagePlayback::openDownload()
{
    CDlgPlayBack* selected = windows->GetSelectedWindow();
    if (!selected->isPlaying())
        return;
    CRecFileDownDlg*& dialog = downloads[size_t(selected->index())];
    if (!dialog)
        dialog = new CRecFileDownDlg(app, this);
    const RecordSearch::Recordings& found = selected->channel().recordings();
    const bool isEmpty = found.files.empty();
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
}

void CPagePlayback::ClosePage()
{
    bottomPane->FinishSlide();
    ResetContent();
}

void CPagePlayback::ReloadTexts()
{
    title->SetTitle(LoadText(654));
}

void CPagePlayback::ResetContent()
{
    search.cancel();
    recordings.stop();
    showFound({}, {});
    for (CRecFileDownDlg* dialog : downloads) {
        if (dialog)
            dialog->close();
    }
}
