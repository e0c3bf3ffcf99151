#include "program/devconfig/alarm_io.h"

#include "program/devconfig/alarm_rows.h"

using namespace Qt::StringLiterals;

CAlarmIO::CAlarmIO(CDunmarrowApp& app)
    : ItemPage(app, 752, GetIOAlarmParam, SetIOAlarmParam, &IOAlarmParam::channels)
{
    using Input = VxPlat_SoleIOAlarmSet_t;
    constexpr quint32 seconds = 997;
    addItems(1001, 880);
    form.addChoice(979, {1003, 1004, 1005}, item(&Input::IoAlarmSet));
    form.addCheck(981, item(&Input::ShowMessage));
    form.addCheck(982, item(&Input::SendEmail));
    form.addCheck(988, item(&Input::FullScreen));
    copyToo(&Input::BuzzerMooTime);

    form.addCheck(986, item(&Input::AlarmOut));
    form.addChoice(987, withUnit({10, 20, 40, 60}, seconds), item(&Input::AlarmOutTime));
    addAlarmOutputs(
        form, [this] { return values.AlarmOutNum; },
        [this]() -> AlarmOutputs& { return shownItem().AlarmOutManager; });
    copyToo(&Input::AlarmOutManager);

    new RecordingRows(form, {.record = 983, .delay = 984, .allCameras = 1006},
                      {item(&Input::Record), item(&Input::RecordDelayTime), item(&Input::RecordChannel)},
                      [this] { return channelsOf(camerasOf(this->app, device().PUID)); });
    ReloadTexts();
}

QStringList CAlarmIO::names()
{
    QStringList all;
    for (const VxPlat_SoleIOAlarmSet_t& input : values.channels)
        all += u"I/O%1"_s.arg(input.channel);
    return all;
}
