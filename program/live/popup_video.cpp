#include "program/live/popup_video.h"

#include <QCloseEvent>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QScreen>
#include <QTreeWidget>

#include "program/controls/steady_columns.h"
#include "program/controls/texts.h"
#include "program/views/popup_window.h"

namespace {
constexpr int listWidth = 132;
constexpr QSize cameraSize(240, 208); ///< with the strip
constexpr QSize enlargedSize(600, 400);
constexpr QPoint firstPlace(238, 460);
constexpr QSize desktopFrame(8, 34); ///< what the desktop puts around it, at most
} // namespace

CDlgPopupVideo::CDlgPopupVideo(CDunmarrowApp& app, QWidget* parent)
    : CCuDialog(parent), app(app), video(new CMapDlgPreview(app)), list(new SteadyColumns<QTreeWidget>)
{
    setWindowFlags(Qt::Tool);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setMinimumSize(300, 100);
    list->setColumnCount(2);
    list->header()->resizeSection(0, 71); // the other one takes the rest
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->setRootIsDecorated(false);
    list->setFixedWidth(listWidth);
    list->setFocusPolicy(Qt::NoFocus);

    auto layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addWidget(video, 1);
    layout->addWidget(list);
    move(firstPlace);

    connect(video, &CMapDlgPreview::closed, this, &CDlgPopupVideo::RemoveAlarm);
    connect(video, &CMapDlgPreview::enlargedChanged, this, &CDlgPopupVideo::exchangeSizes);
    connect(list, &QTreeWidget::itemDoubleClicked, this, [this](QTreeWidgetItem* item) {
        const Row chosen = rows.at(size_t(list->indexOfTopLevelItem(item)));
        play(chosen, allChannels);
    });
    ReloadTexts();
}

std::vector<CDlgPopupVideo::Row>::iterator CDlgPopupVideo::find(const DeviceId& device)
{
    return std::ranges::find(rows, device.device(), &Row::device);
}

void CDlgPopupVideo::ShowDevice(const DeviceId& device, int channels, bool alarm)
{
    const auto node = app.devices.GetDeviceNode(device);
    if (!node || !node->device.State)
        return;
    const Row row{device.device(), node->device.PUName, alarm};
    if (const auto known = find(device); known != rows.end())
        *known = row;
    else
        rows.push_back(row);
    if (alarm && video->isOpen())
        fillList();
    else
        play(row, channels);
}

void CDlgPopupVideo::play(const Row& row, int channels)
{
    if (!video->OpenVideo(row.device, channels, row.alarm))
        return RemoveAlarm(row.device);
    setWindowTitle(video->title());
    setSizeInView({cameraSize.width() * video->paneCount() + listWidth, cameraSize.height()});
    otherSize = enlargedSize + QSize(listWidth, 0);
    fillList();
    row.alarm ? showUnasked(*this) : show();
}

void CDlgPopupVideo::RemoveAlarm(const DeviceId& device)
{
    std::erase_if(rows, [this, &device](const Row& row) {
        const auto node = app.devices.GetDeviceNode(row.device);
        return row.device == device.device() || !node || !node->device.State;
    });
    if (rows.empty())
        close();
    else
        play(Row(rows.front()), allChannels);
}

/// What is in view stays there: the operator may be about to choose. Rows only go, or come at the end.
void CDlgPopupVideo::fillList()
{
    int top = list->verticalScrollBar()->value();
    for (int i = 0; i < int(rows.size()); ++i) {
        const Row& row = rows[size_t(i)];
        QTreeWidgetItem* item = list->topLevelItem(i);
        for (; item && item->data(0, Qt::UserRole) != row.device.text(); item = list->topLevelItem(i)) {
            delete item;
            top -= i < top;
        }
        if (!item)
            item = new QTreeWidgetItem(list);
        item->setData(0, Qt::UserRole, row.device.text());
        item->setText(0, row.name);
        item->setText(1, LoadText(row.alarm ? 93 : 28));
        item->setForeground(1, row.alarm ? QBrush(QColor(Theme::alarmText)) : QBrush());
        item->setSelected(row.device == video->pane(0)->channel().PUID.device());
    }
    while (list->topLevelItemCount() > int(rows.size()))
        delete list->topLevelItem(int(rows.size()));
    list->doItemsLayout();
    list->verticalScrollBar()->setValue(top);
}

void CDlgPopupVideo::exchangeSizes()
{
    const QSize before = size();
    setSizeInView(otherSize);
    otherSize = before;
}

/// Stays where it is as far as the screen has room.
void CDlgPopupVideo::setSizeInView(QSize wanted)
{
    const QRect free = screen()->availableGeometry();
    resize(wanted.boundedTo(free.size() - desktopFrame));
    const QSize rest = free.size() - desktopFrame - size();
    move(free.x() + std::max(0, std::min(x() - free.x(), rest.width())),
         free.y() + std::max(0, std::min(y() - free.y(), rest.height())));
}

void CDlgPopupVideo::ReloadTexts()
{
    list->setHeaderLabels({LoadText(193), LoadText(194)});
    fillList();
}

void CDlgPopupVideo::closeEvent(QCloseEvent* event)
{
    video->CloseVideo();
    rows.clear();
    list->clear();
    event->accept();
}
