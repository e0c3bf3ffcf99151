#include "program/devconfig/alarm_rows.h"

#include <numeric>

#include <QCheckBox>
#include <QComboBox>

#include "program/controls/texts.h"

namespace {
Entries recordDelays()
{
    constexpr quint32 seconds = 997, minutes = 905;
    return Entries([] { return withUnit({30}, seconds).texts() + withUnit({1, 2, 5}, minutes).texts(); });
}
} // namespace

RecordingRows::RecordingRows(ValueForm& form, const Texts& texts, const Places& places,
                             std::function<std::vector<int>()> cameras)
    : QObject(&form),
      record(form.addCheck(texts.record, places.record)),
      delay(form.addChoice(texts.delay, recordDelays(), places.delay)),
      boxes(new TickBoxes(form, texts.allCameras))
{
    constexpr quint32 channel = 892, recorded = 2614;
    form.addRow(recorded, boxes, ValueForm::Width::Broad);
    form.addValue(
        [this, cameras = std::move(cameras), bits = places.cameras] {
            boxes->setNumbers(cameras(), LoadText(channel));
            boxes->setTicked(quint32(bits.get()));
            enableRows();
        },
        [this, bits = places.cameras] { bits.set(boxes->ticked()); });
    connect(record, &QCheckBox::toggled, this, &RecordingRows::enableRows);
}

void RecordingRows::setEnabled(bool enabled)
{
    isEnabled = enabled;
    enableRows();
}

void RecordingRows::enableRows()
{
    record->setEnabled(isEnabled);
    delay->setEnabled(isEnabled && record->isChecked());
    boxes->setEnabled(isEnabled && record->isChecked());
}

TickBoxes* addAlarmOutputs(ValueForm& form, std::function<int()> count,
                           std::function<AlarmOutputs&()> outputs)
{
    constexpr quint32 alarmOutputs = 1002;
    auto boxes = new TickBoxes(form);
    form.addRow(alarmOutputs, boxes, ValueForm::Width::Broad);
    const auto bits = [outputs] {
        quint32 on = 0;
        for (size_t i = 0; i < outputs().size(); ++i)
            on |= outputs()[i] ? 1U << i : 0;
        return on;
    };
    form.addValue(
        [&form, boxes, count = std::move(count), bits] {
            const int has = std::clamp(count(), 0, int(std::tuple_size_v<AlarmOutputs>));
            std::vector<int> numbers(size_t(has == 1 ? 0 : has));
            std::iota(numbers.begin(), numbers.end(), 1);
            boxes->setNumbers(numbers, {});
            boxes->setTicked(bits());
            form.setRowVisible(boxes, !numbers.empty());
        },
        [boxes, outputs, bits] {
            const quint32 changed = boxes->ticked() ^ bits();
            for (size_t i = 0; i < outputs().size(); ++i) {
                if (changed & (1U << i))
                    outputs()[i] = boxes->ticked() & (1U << i) ? 1 : 0;
            }
        });
    return boxes;
}
