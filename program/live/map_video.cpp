#include "program/live/map_video.h"

#include <QMouseEvent>
#include <QPainter>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/state/record_search.h"
#include "support/base/text.h"
#include "support/base/time.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr int stripHeight = 14;
}

CMapDlgPreview::CMapDlgPreview(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page), app(app), closeButton(new CPngButton(this))
{
    SetBkColor(Theme::video);
    for (VideoView*& pane : panes) {
        pane = new VideoView(app);
        pane->setParent(this);
    }
    closeButton->SetPngImage(u"Preview_Close.png"_s);
    closeButton->setFocusPolicy(Qt::NoFocus);
    connect(closeButton, &CPngButton::clicked, this, &CMapDlgPreview::end);
    closing.setInterval(1000);
    connect(&closing, &QTimer::timeout, this, [this] {
        if (Clock::steady() < closesAt)
            update(0, 0, width(), stripHeight);
        else
            end();
    });
    connect(&app.events, &EventDispatcher::deviceStateChanged, this, &CMapDlgPreview::followDevices);
    connect(&app.events, &EventDispatcher::connectionLost, this, &CMapDlgPreview::followDevices);
    connect(&app.deviceTree, &DeviceTree::loaded, this, &CMapDlgPreview::followDevices);
    ReloadTexts();
}

/// A vehicle that went off line is called so.
void CMapDlgPreview::followDevices()
{
    for (int i = 0; i < count; ++i) {
        VideoView* pane = panes[size_t(i)];
        if (const auto node = app.devices.FindNodeById(pane->channel().GUID))
            pane->setChannel(node->device);
    }
}

std::vector<VideoRequest> CMapDlgPreview::chooseChannels(const std::vector<DEVICE_NODE>& nodes, int wanted)
{
    const std::vector<VideoRequest> channels =
        ChooseCameras(nodes, app.settings.StreamType, unsigned(wanted) & 0xF);
    if (channels.empty())
        return {};

    const bool isSubStream = channels.front().GUType == ChannelType::SubStream;
    name = channels.front().PUName + " ("_L1 + LoadText(isSubStream ? 282 : 281);
    if (isSubStream != bool(app.settings.StreamType))
        name += u' ' + LoadText(isSubStream ? 283 : 284);
    name += u')';
    return channels;
}

bool CMapDlgPreview::OpenVideo(const DeviceId& device, int channels, bool alarm)
{
    CloseVideo();
    for (const VideoRequest& channel : chooseChannels(app.devices.GetDeviceNodes(device), channels)) {
        if (panes[size_t(count)]->open(channel))
            ++count;
    }
    isAlarm = alarm;
    const std::chrono::seconds longest = alarm ? 60s : std::chrono::minutes(app.settings.AutoCloseTime);
    if (count > 0 && longest > 0s) {
        closesAt = Clock::steady() + longest;
        closing.start();
    }
    layOut();
    return count > 0;
}

void CMapDlgPreview::CloseVideo()
{
    for (VideoView* pane : panes)
        pane->close();
    closing.stop();
    count = 0;
    name.clear();
    if (std::exchange(enlarged, -1) >= 0)
        emit enlargedChanged();
    layOut();
}

void CMapDlgPreview::end()
{
    const DeviceId device = panes[0]->channel().PUID;
    CloseVideo();
    emit closed(device);
}

void CMapDlgPreview::ReloadTexts()
{
    closeButton->setToolTip(LoadText(151));
    for (VideoView* pane : panes)
        pane->reloadTexts();
}

void CMapDlgPreview::layOut()
{
    constexpr int rightMargin = 5;
    closeButton->move(width() - rightMargin - closeButton->width(), 0);
    const QRect area = rect().adjusted(1, stripHeight, -1, -1);
    for (int i = 0; i < Panes; ++i) {
        VideoView* pane = panes[size_t(i)];
        if (isEnlarged())
            pane->setGeometry(area);
        else if (i < count)
            pane->setGeometry(QRect(QPoint(area.x() + area.width() * i / count, area.top()),
                                    QPoint(area.x() + area.width() * (i + 1) / count - 2, area.bottom())));
        pane->setVisible(isEnlarged() ? i == enlarged : i < count);
    }
    update();
}

void CMapDlgPreview::resizeEvent(QResizeEvent*)
{
    layOut();
}

void CMapDlgPreview::paintEvent(QPaintEvent* event)
{
    CCuDialog::paintEvent(event);
    QPainter painter(this);
    const QRect strip(0, 0, width(), stripHeight);
    painter.fillRect(strip, QColor(isAlarm && isOpen() ? Theme::alarmStrip : Theme::bar));
    if (!closing.isActive())
        return;
    QFont font = painter.font();
    font.setPixelSize(11);
    painter.setFont(font);
    painter.setPen(QColor(isAlarm ? Theme::strongText : Theme::secondText));
    const auto left = std::chrono::ceil<std::chrono::seconds>(closesAt - Clock::steady());
    painter.drawText(strip.adjusted(10, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter,
                     fillText(LoadText(isAlarm ? 192 : 191), {int(left.count())}));
}

void CMapDlgPreview::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (isEnlarged()) {
        enlarged = -1;
    } else {
        for (int i = 0; i < count; ++i) {
            if (panes[size_t(i)]->geometry().contains(event->position().toPoint()))
                enlarged = i;
        }
        if (!isEnlarged())
            return;
    }
    emit enlargedChanged();
    layOut();
}
