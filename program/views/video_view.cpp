#include "program/views/video_view.h"

#include "program/controls/texts.h"
#include "program/state/helpers.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

VideoView::VideoView(CDunmarrowApp& app) : app(app)
{
    connect(&app.locks, &VehicleLocks::changed, this, [this](const DeviceId& vehicle) {
        if (vehicle == request.PUID.device())
            showLocks();
    });
    connect(&app, &CDunmarrowApp::settingsChanged, this, &VideoView::applySettings);
    connect(&pictures(), &VxPlayWnd::changed, this, [this] {
        if (isWaiting() && live && live->isRunning() && pictures().hasPicture()) {
            showState();
            showLocks(); // the picture has a size now
        }
    });
}

bool VideoView::open(const VideoRequest& channel)
{
    close();
    live = std::make_unique<LiveVideo>(app.videos, channel, &pictures());
    if (!live->player()) {
        live.reset();
        showMessage(LoadText(1233), LoadText(1209), MessageKind::Notice);
        return false;
    }
    request = channel;
    connect(live.get(), &LiveVideo::stateChanged, this, &VideoView::showState);
    locks = app.locks.watch(channel.PUID);
    applySettings();
    showState();
    return true;
}

void VideoView::close()
{
    live.reset();
    locks.reset();
    request = {};
    showState();
}

void VideoView::setChannel(const VideoRequest& channel)
{
    request = channel;
    if (live)
        live->setOnLine(channel.State);
}

void VideoView::applySettings()
{
    if (live)
        VxPlayRenderActualProportion(live->player(), app.settings.RealSize);
    showLocks();
}

void VideoView::setAdvice(quint32 text)
{
    if (std::exchange(advice, text) != text)
        showState();
}

void VideoView::reloadTexts()
{
    showState();
    showLocks();
}

void VideoView::showState()
{
    using State = LiveVideo::State;
    const QString& reasons = app.edition().ErrorReport;
    if (!live) {
        say(Note::Idle, {}, advice ? LoadText(advice) : QString());
    } else {
        switch (live->state()) {
        case State::Opening:
            say(Note::Waiting, LoadText(168));
            break;
        case State::Refused:
            say(Note::Trouble, GetErrorText(0x80009001, reasons),
                GetErrorText(quint32(live->failure()), reasons));
            break;
        case State::Running:
            if (pictures().hasPicture())
                say(Note::None, LoadText(169));
            else
                say(Note::Waiting, LoadText(168));
            break;
        case State::Reconnecting:
            say(Note::Trouble, LoadText(170));
            break;
        case State::ReconnectingLater:
            say(Note::Trouble, LoadText(172));
            break;
        case State::OffLine:
            say(Note::Trouble, LoadText(171));
            break;
        }
    }
    emit stateChanged();
}

void VideoView::showLocks()
{
    if (!live)
        return;
    // Recorders write the time into the lowest part of their pictures.
    const QSize size = VxPlayGetPlayPicSize(live->player());
    const int pictureHeight = app.settings.RealSize && !size.isEmpty()
                                  ? size.scaled(this->size(), Qt::KeepAspectRatio).height()
                                  : height();
    const int lowest = std::max(30, (height() - pictureHeight) / 2 + pictureHeight / 12);
    constexpr int lineHeight = 20, margin = 20;
    const QStringList lines = app.locks.lines(request.PUID);
    for (int line = 0; line < 2; ++line) {
        const int top = height() - lowest - (2 - line) * lineHeight;
        if (line < lines.size())
            VxPlaySetOsdString(live->player(), line,
                               {lines[line], {margin, top, width() - margin, lineHeight}});
        else
            VxPlayRemoveOsdstring(live->player(), line);
    }
}

void VideoView::resizeEvent(QResizeEvent* event)
{
    PlayerSurface::resizeEvent(event);
    showLocks();
}
