#include "program/devconfig/record_pages.h"

#include <QComboBox>

#include "program/controls/texts.h"
#include "program/devconfig/check_group_ctrl.h"
#include "program/devconfig/stream_rates.h"

namespace {
constexpr quint32 cameraText = 891, copyText = 880, wholeDay = 0xFFFFFF;
}

CRecordParam::CRecordParam(CDunmarrowApp& app) : CameraPage(app, 740, GetRecordParam, SetRecordParam)
{
    addItems(cameraText, copyText);
    form.addChoice(902, {881, 882}, param(&RecordParam::PreRecordTime));
    form.addGroup(904);
    form.addChoice(903, {907, 906}, item(&VxPlat_SoleRecordSet_t::ChnCloseOrOpen));
    ReloadTexts();
}

// --- Schedule ---

CRecordSchedule::CRecordSchedule(CDunmarrowApp& app)
    : CameraPage(app, 741, GetScheduleParam, SetScheduleParam)
{
    addItems(cameraText, copyText);
    day = new ItemChoice(form, 910, 909);
    day->setParent(this);
    connect(day, &ItemChoice::chosen, this, [this](int index) {
        takeValues();
        day->setIndex(index);
        showValues();
    });
    connect(day, &ItemChoice::copyWanted, this, &CRecordSchedule::copyDay);

    form.addGroup(911);
    using Item = VxPlat_SoleScheduleSet_t;
    addHours(914, Theme::onLine, &Item::NormalHour);
    addHours(913, Theme::warning, &Item::MotionHour);
    addHours(912, Theme::alarmIcon, &Item::AlarmHour);
    copyToo(&Item::IntelligentHour);
    ReloadTexts();
}

void CRecordSchedule::addHours(quint32 name, Theme::Colour colour, WeekHours VxPlat_SoleScheduleSet_t::*hours)
{
    auto cells = new CCheckGroupCtrl(colour);
    form.addRow(name, cells, ValueForm::Width::Broad);
    const auto word = [this, hours]() -> quint32& { return (shownItem().*hours)[size_t(day->index())]; };
    // The other bits belong to the device.
    form.addValue([cells, word] { cells->setHours(word()); },
                  [cells, word] { word() = (word() & ~wholeDay) | cells->hours(); });
    copyToo(hours);
}

void CRecordSchedule::copyDay(const std::vector<int>& to)
{
    takeValues();
    VxPlat_SoleScheduleSet_t& shown = shownItem();
    for (WeekHours* hours : {&shown.NormalHour, &shown.MotionHour, &shown.AlarmHour}) {
        for (const int other : to)
            (*hours)[size_t(other)] = (*hours)[size_t(day->index())];
    }
}

void CRecordSchedule::ReloadTexts()
{
    CameraPage::ReloadTexts();
    constexpr quint32 firstDay = 817;
    QStringList days;
    for (quint32 index = 0; index < 7; ++index)
        days += LoadText(firstDay + index);
    day->setNames(days);
}

// --- Main stream ---

CRecordMainStream::CRecordMainStream(CDunmarrowApp& app)
    : CameraPage(app, 742, GetMainStreamParam, SetMainStreamParam, {ChannelType::Video})
{
    using Item = VxPlat_SoleMainStreamSet_t;
    addItems(cameraText, copyText);
    form.addGroup(915);
    resolution = form.addChoice(916, {921, 922, 920}, item(&Item::MainResolution));
    rate = form.addList(
        917,
        [this] {
            const FrameRates rates = mainFrameRates(values);
            std::vector<ListedValue> entries;
            for (int frames = rates.first; frames <= rates.last; ++frames)
                entries.push_back({frames, QString::number(frames)});
            return entries;
        },
        item(&Item::MainFps));
    form.addUnit(frameRateUnit);
    bitrate = form.addList(
        918,
        [this] {
            const BitrateRange range =
                mainBitrateRange(values, resolution->currentIndex(), rate->currentData().toInt());
            std::vector<ListedValue> entries;
            for (int index = range.first; index <= range.last; ++index)
                entries.push_back({index, QString::number(mainBitrates()[size_t(index)])});
            return entries;
        },
        item(&Item::MainBitrate));
    form.addUnit(bitrateUnit);
    form.addChoice(919, {881, 882}, item(&Item::MainAudio));
    for (const QComboBox* box : {resolution, rate})
        connect(box, &QComboBox::currentIndexChanged, this, [this] { form.relist(bitrate); });
    ReloadTexts();
}

/// A camera may have a bit rate that its list lacks.
void CRecordMainStream::valuesShown()
{
    const quint32 index = shownItem().MainBitrate;
    bitrate->setPlaceholderText(index < mainBitrates().size() ? QString::number(mainBitrates()[index])
                                                              : u'#' + QString::number(index));
}

/// Which bit rates there are depends on the resolution and the frame rate. What the device has for one
/// camera, though it isn't listed, may be copied to others.
EditedRecord<MainStreamParam>::Check CRecordMainStream::checkOfBoth() const
{
    return [](const MainStreamParam& now, const MainStreamParam& next) -> quint32 {
        using Stream = VxPlat_SoleMainStreamSet_t;
        const auto fits = [&now](const Stream& stream) {
            const BitrateRange range = mainBitrateRange(now, stream.MainResolution, stream.MainFps);
            const bool isUnknown = range.last < range.first; // the page has no bit rates for it, either
            return isUnknown ||
                   (int(stream.MainBitrate) >= range.first && int(stream.MainBitrate) <= range.last);
        };
        const auto isThere = [&now](const Stream& stream) {
            return std::ranges::any_of(now.channels, [&stream](const Stream& held) {
                return held.MainBitrate == stream.MainBitrate && held.MainFps == stream.MainFps &&
                       held.MainResolution == stream.MainResolution;
            });
        };
        for (size_t i = 0; i < next.channels.size(); ++i) {
            const Stream& stream = next.channels[i];
            if (fits(now.channels[i]) && !fits(stream) && !isThere(stream))
                return RelatedWasChanged;
        }
        return 0;
    };
}
