#include "program/views/video_view.h"

#include <QPainter>

#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/state/helpers.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

VideoView::VideoView(CDunmarrowApp& app) : app(app)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    connect(&pictures, &VxPlayWnd::changed, this, qOverload<>(&QWidget::update));
    connect(&app.locks, &VehicleLocks::changed, this, [this](const DeviceId& vehicle) {
        if (vehicle == request.PUID.device())
            showLocks();
    });
    connect(&app, &CDunmarrowApp::settingsChanged, this, &VideoView::applySettings);
}

bool VideoView::open(const VideoRequest& channel)
{
    close();
    live = std::make_unique<LiveVideo>(app.videos, channel, &pictures);
    if (!live->player()) {
        live.reset();
        showMessage(LoadText(1233), LoadText(1209), MessageKind::Notice);
        return false;
    }
    request = channel;
    connect(live.get(), &LiveVideo::stateChanged, this, &VideoView::showState);
    applySettings();
    showState();
    return true;
}

void VideoView::close()
{
    live.reset();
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

void VideoView::reloadTexts()
{
    showState();
    showLocks();
}

void VideoView::showState()
{
    using State = LiveVideo::State;
    const QString& reasons = app.edition().ErrorReport;
    const auto say = [this](Note nextNote, const QString& text, const QString& nextAdvice = {}) {
        note = nextNote;
        stateText = text;
        advice = nextAdvice;
    };
    if (!live) {
        say(Note::Idle, {});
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
            say(Note::None, LoadText(169));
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
    update();
    emit stateChanged();
}

void VideoView::showLocks()
{
    if (!live)
        return;
    constexpr int lineHeight = 20, lowest = 30, margin = 20;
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

void VideoView::resizeEvent(QResizeEvent*)
{
    pictures.setSize(size(), devicePixelRatio());
    showLocks();
}

void VideoView::showEvent(QShowEvent*)
{
    pictures.setShown(true);
}

void VideoView::hideEvent(QHideEvent*)
{
    pictures.setShown(false);
}

void VideoView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    pictures.paint(painter);
    if (note == Note::None)
        return;
    constexpr int shade = 255 * 65 / 100;
    if (note == Note::Trouble && pictures.hasPicture())
        painter.fillRect(rect(), QColor(0, 0, 0, shade));

    // Icon, state and advice below each other, together in the middle.
    static const QPixmap camera = LoadSkinImage(u"Video_Idle.png"_s);
    static const QPixmap lost = LoadSkinImage(u"Video_Lost.png"_s);
    const QPixmap& icon = note == Note::Trouble ? lost : camera;
    constexpr int gap = 6;
    const int flags = Qt::AlignHCenter | Qt::TextWordWrap;
    const QRect room = rect().adjusted(8, 0, -8, 0);
    QFont font = painter.font();
    font.setPixelSize(13);
    painter.setFont(font);
    const QString words[] = {note == Note::Idle ? QString() : stateText, advice};
    int heights[2] = {};
    for (int i = 0; i < 2; ++i)
        heights[i] = words[i].isEmpty() ? 0 : gap + painter.boundingRect(room, flags, words[i]).height();

    const QSize iconSize = icon.deviceIndependentSize().toSize();
    int top = (height() - iconSize.height() - heights[0] - heights[1]) / 2;
    painter.drawPixmap((width() - iconSize.width()) / 2, top, icon);
    top += iconSize.height();
    for (int i = 0; i < 2; ++i) {
        painter.setPen(QColor(i == 0 ? Theme::strongText : Theme::secondText));
        painter.drawText(room.adjusted(0, top + gap, 0, 0), flags, words[i]);
        top += heights[i];
    }
}
