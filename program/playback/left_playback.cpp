#include "program/playback/left_playback.h"

#include <QComboBox>

#include "program/controls/check_combo_box.h"
#include "program/controls/platform_day.h"
#include "program/controls/texts.h"
#include "program/controls/time_field.h"
#include "program/state/track_reader.h"

using namespace Qt::StringLiterals;

namespace {
enum Location
{
    Recorder,
    Storage
};
constexpr int cameraCount = 4;
} // namespace

CLeftPlayBack::CLeftPlayBack(CDunmarrowApp& app)
    : SearchPane(app, DeviceModel::Contents::Devices),
      location(new QComboBox),
      channels(new CCheckComboBox),
      fromTime(new TimeField<QTimeEdit>(u"HH:mm:ss"_s)),
      toTime(new TimeField<QTimeEdit>(u"HH:mm:ss"_s))
{
    addField(1101, location);
    addField(1102, serverList);
    addField(1103, channels);
    addField(1104, fromTime, Row::BelowCalendar);
    addField(1105, toTime, Row::BelowCalendar);
    toTime->setTime({23, 59, 59});
    calendar().SetMaxSelectDays(2);
    location->addItems({{}, {}});
    location->setCurrentIndex(Storage);
    connect(location, &QComboBox::currentIndexChanged, this, [this] {
        showField(serverList, usesStorage());
        lookAgain();
    });
    connect(channels, &CCheckComboBox::checksChanged, this, &CLeftPlayBack::scan);
    ReloadTexts();
}

void CLeftPlayBack::ReloadTexts()
{
    SearchPane::ReloadTexts();
    location->setItemText(Recorder, LoadText(265));
    location->setItemText(Storage, LoadText(266));
    const std::vector<int> checked = channels->checkedItems();
    const bool isFirst = channels->count() == 0;
    nameChannels();
    for (int item = 0; !isFirst && item < channels->count(); ++item)
        channels->setChecked(item, std::ranges::find(checked, item) != checked.end());
}

/// All of them are checked then.
void CLeftPlayBack::nameChannels()
{
    QStringList names;
    if (hasTrack)
        names += "GPS "_L1 + LoadText(875);
    for (int camera = 1; hasRecordings && camera <= cameraCount; ++camera)
        names += LoadText(875) + u" %1"_s.arg(camera, 2, 10, QLatin1Char('0'));
    channels->setItems(names, true);
}

void CLeftPlayBack::SetSearchMode(bool track, bool recordings)
{
    hasTrack = track;
    hasRecordings = recordings;
    nameChannels();
    lookAgain();
}

bool CLeftPlayBack::wantsTrack() const
{
    return hasTrack && (!hasRecordings || channels->isChecked(0)); // alone it is no choice
}

bool CLeftPlayBack::usesStorage() const
{
    return location->currentIndex() == Storage;
}

RecordPlace CLeftPlayBack::place() const
{
    return usesStorage() ? SearchPane::place() : std::nullopt;
}

std::vector<VideoRequest> CLeftPlayBack::cameras(const VideoRequest& device) const
{
    unsigned wanted = 0;
    for (const int item : channels->checkedItems()) {
        if (item >= hasTrack)
            wanted |= 1u << (item - hasTrack);
    }
    return ChooseCameras(app.devices.GetDeviceNodes(device.PUID), app.settings.StreamType, wanted);
}

bool CLeftPlayBack::wantsNothing() const
{
    return hasRecordings && channels->checkedItems().empty();
}

std::vector<VideoRequest> CLeftPlayBack::scannedChannels() const
{
    const auto device = selected();
    if (!device)
        return {};
    return hasRecordings ? cameras(*device) : std::vector{PositionChannel(*device)};
}

quint32 CLeftPlayBack::scanFailure(VodResult result) const
{
    const auto device = selected();
    return device && !hasRecordings ? positionFailureText(result, app.devices, *device)
                                    : SearchPane::scanFailure(result);
}

QDateTime CLeftPlayBack::from() const
{
    return PlatformDay::at(calendar().firstDay(), fromTime->time());
}

QDateTime CLeftPlayBack::to() const
{
    return PlatformDay::at(calendar().lastDay(), toTime->time());
}
