#include "program/playback/map_playback.h"

#include <QCloseEvent>
#include <QHBoxLayout>

#include "program/controls/platform_day.h"
#include "program/controls/texts.h"
#include "support/base/seam.h"

namespace {
constexpr QSize windowSize(240, 208), enlargedSize(600, 400);
constexpr QSize smallest(300, 100); ///< unless a single camera takes less
} // namespace

CMapDlgPlayBack::CMapDlgPlayBack(CDunmarrowApp& app, QWidget* parent)
    : CCuDialog(parent), app(app), recordings(app.library), search(app.library)
{
    setWindowFlags(Qt::Tool);
    auto row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(1);
    for (int i = 0; i < RecordGroup::Size; ++i) {
        windows[size_t(i)] = new CDlgPlayBack(app, recordings.channel(i));
        row->addWidget(windows[size_t(i)], 1);
        connect(windows[size_t(i)], &GridWindow::enlarge, this, [this, i] { enlarge(i); });
    }
}

void CMapDlgPlayBack::SetChannel(const VideoRequest& next)
{
    if (next.PUID != vehicle.PUID)
        close();
    vehicle = next;
}

void CMapDlgPlayBack::PlayRecords(const QDateTime& time)
{
    const QDate next = PlatformTime::fromUtc(time).date();
    if (count > 0 && next == day)
        return recordings.seek(time);
    constexpr unsigned all = ~0u;
    const std::vector<VideoRequest> cameras =
        ChooseCameras(app.devices.GetDeviceNodes(vehicle.PUID), app.settings.StreamType, all);
    if (cameras.empty()) {
        showMessage(LoadText(1255), LoadText(1209), MessageKind::Notice);
        return;
    }
    // The whole day: the next pick may be an earlier one.
    search.findFiles(cameras, {}, PlatformDay::at(next), PlatformDay::at(next.addDays(1)),
                     [this, time](const std::vector<RecordSearch::Recordings>& found) { play(found, time); });
}

void CMapDlgPlayBack::play(std::vector<RecordSearch::Recordings> found, const QDateTime& time)
{
    const bool hasFailed =
        std::ranges::any_of(found, [](const auto& channel) { return channel.result != VodResult::Ok; });
    std::erase_if(found, [&time](const RecordSearch::Recordings& channel) {
        return std::ranges::none_of(channel.files, [&time](const auto& file) { return file.end > time; });
    });
    if (found.empty()) {
        close();
        if (hasFailed)
            app.failures.tell(vehicle.PUName, 277);
        else
            app.ShowNote(NoteKind::Notice, vehicle.PUName + u'\n' + LoadText(279));
        return;
    }
    recordings.stop();
    day = PlatformTime::fromUtc(time).date();
    count = std::min(int(found.size()), int(RecordGroup::Size));
    for (int i = 0; i < RecordGroup::Size; ++i) {
        const bool isUsed = i < count;
        recordings.channel(i).assign(isUsed ? found[size_t(i)] : RecordSearch::Recordings(), {});
        windows[size_t(i)]->setVisible(isUsed);
    }
    setWindowTitle(vehicle.PUName);
    enlarged = -1;
    const QSize all(windowSize.width() * count, windowSize.height());
    setMinimumSize(smallest.boundedTo(all));
    resize(all);
    otherSize = enlargedSize;
    show();
    recordings.seek(time);
}

void CMapDlgPlayBack::enlarge(int window)
{
    enlarged = enlarged < 0 ? window : -1;
    for (int i = 0; i < count; ++i)
        windows[size_t(i)]->setVisible(enlarged < 0 || i == enlarged);
    const QSize before = size();
    resize(otherSize);
    otherSize = before;
}

void CMapDlgPlayBack::closeEvent(QCloseEvent* event)
{
    search.cancel();
    recordings.stop();
    for (int i = 0; i < RecordGroup::Size; ++i)
        recordings.channel(i).clear();
    count = 0;
    enlarged = -1;
    event->accept();
}
