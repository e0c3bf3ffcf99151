#include "program/devconfig/gps_alarm_sub.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>

#include "program/controls/num_edit.h"
#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/controls/time_field.h"

using namespace Qt::StringLiterals;

namespace {
template <typename Value>
Place<double> number(const TerminalRecord& record, Value CarFunSet::*field)
{
    return {[record, field] { return double(record().*field); },
            [record, field](double value) { record().*field = Value(value); }};
}

int wholePart(const QString& text)
{
    return int(std::min(text.toDouble(), 1e9));
}
} // namespace

void limitNumber(CNumEdit* edit, int least, int most, int decimals)
{
    QObject::connect(edit, &QLineEdit::editingFinished, edit, [=] {
        const int whole = wholePart(edit->text());
        // What the terminal itself told stays.
        if (edit->isModified() && (whole < least || whole > most))
            edit->setText(QString::number(std::clamp(whole, least, most), 'f', decimals));
    });
}

// --- Watches ---

TerminalWatch::TerminalWatch(ValueForm& form, quint32 name) : QObject(&form), form(form), box(new QCheckBox)
{
    form.addRow(0, box);
    form.setTextOf(box, name);
    form.addValue([this] { show(); }, [this] { take(); });
    connect(box, &QCheckBox::toggled, this, &TerminalWatch::enable);
    connect(box, &QCheckBox::clicked, this, [this](bool on) {
        for (const auto& [edit, value, range, shown] : limits) {
            if (on && wholePart(edit->text()) < range.least)
                edit->setText(QString::number(range.usual, 'f', range.decimals));
        }
    });
}

void TerminalWatch::addLimit(quint32 name, const QString& unit, const Place<double>& value,
                             const Range& range)
{
    auto edit = new CNumEdit;
    edit->SetFormat(range.decimals ? CNumEdit::Format::Decimal : CNumEdit::Format::Integer, range.digits);
    limitNumber(edit, range.least, range.most, range.decimals);
    form.addRow(name, edit);
    form.addBeside(new QLabel(unit));
    limits.push_back({edit, value, range, {}});
}

void TerminalWatch::show()
{
    for (auto& [edit, value, range, shown] : limits) {
        shown = QString::number(value.get(), 'f', range.decimals);
        edit->setText(shown);
    }
    wasOn = limits.front().value.get() != 0;
    box->setChecked(wasOn);
    enable();
}

void TerminalWatch::take()
{
    const bool isOn = box->isChecked();
    for (auto& [edit, value, range, shown] : limits) {
        if (isOn && (!wasOn || edit->text() != shown))
            value.set(edit->text().toDouble());
        else if (!isOn && wasOn)
            value.set(0);
        shown = edit->text();
    }
    if (std::exchange(wasOn, isOn) && !isOn)
        emit switchedOff();
}

void TerminalWatch::enable()
{
    for (const Limit& limit : limits)
        limit.edit->setEnabled(box->isChecked());
    for (QWidget* control : others)
        control->setEnabled(box->isChecked());
}

CGPSAlarmSubSpeeding::CGPSAlarmSubSpeeding(const TerminalRecord& record)
{
    auto watch = new TerminalWatch(*this, 499);
    watch->addLimit(500, u"(30.00 - 200.00) km/h"_s, number(record, &CarFunSet::MaxSpeed),
                    {.least = 30, .most = 200, .usual = 30, .decimals = 2, .digits = 10});
    watch->addLimit(501, u"(1 - 3600) s"_s, number(record, &CarFunSet::MaxSpeedSecond),
                    {.least = 1, .most = 3600, .usual = 1});
    CNumEdit* prompt = addText(507, 127, placeOf(record, &CarFunSet::MaxSpeedPromptContent));
    prompt->SetFormat(CNumEdit::Format::Text, 127, u'=');
    auto note = new QLabel;
    Theme::setLook(note, Theme::Look::Note);
    setTextOf(note, 508);
    addBeside(note);
    watch->add(prompt);
    QObject::connect(watch, &TerminalWatch::switchedOff, prompt, [prompt] { prompt->clear(); });
}

CGPSAlarmSubTired::CGPSAlarmSubTired(const TerminalRecord& record)
{
    auto watch = new TerminalWatch(*this, 502);
    watch->addLimit(503, u"(10 - 1440) min"_s, number(record, &CarFunSet::TireMinute),
                    {.least = 10, .most = 1440, .usual = 10});
    watch->addLimit(509, u"(10 - 1440) min"_s, number(record, &CarFunSet::TireRestMinute),
                    {.least = 10, .most = 1440, .usual = 10});
    watch->addLimit(513, u"(1 - 240) min"_s, number(record, &CarFunSet::TireAlarmFrequencyMinute),
                    {.least = 1, .most = 240, .usual = 10, .digits = 3});
}

CGPSAlarmSubBrake::CGPSAlarmSubBrake(const TerminalRecord& record, bool withParking)
{
    auto braking = new TerminalWatch(*this, 510);
    braking->addLimit(511, u"km/s2"_s, number(record, &CarFunSet::ScramAcceleration), {.most = 9999});
    if (!withParking)
        return;
    auto parking = new TerminalWatch(*this, 514);
    parking->addLimit(515, u"min"_s, number(record, &CarFunSet::OverParkTimeMinute), {.most = 9999});
}

// --- Periods ---

CGPSAlarmSubTimeset::CGPSAlarmSubTimeset(const TerminalRecord& record)
{
    for (size_t period = 0; period < 4; ++period)
        addPeriod(record, period);
    auto note = new QLabel;
    Theme::setLook(note, Theme::Look::Note);
    setTextOf(note, 522);
    addRow(0, note);
}

void CGPSAlarmSubTimeset::addPeriod(const TerminalRecord& record, size_t period)
{
    auto row = new QWidget;
    auto box = new QCheckBox;
    auto start = new TimeField<QTimeEdit>(u"HH:mm"_s), end = new TimeField<QTimeEdit>(u"HH:mm"_s);
    auto layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget* control : std::initializer_list<QWidget*>{box, start, new QLabel(u"–"_s), end})
        layout->addWidget(control);
    layout->addStretch();
    addRow(0, row);

    const auto enable = [=](bool on) {
        start->setEnabled(on);
        end->setEnabled(on);
    };
    QObject::connect(box, &QCheckBox::toggled, row, enable);

    using Times = std::tuple<bool, QTime, QTime>;
    const auto read = [=] { return Times(box->isChecked(), start->time(), end->time()); };
    const auto shown = std::make_shared<Times>();
    const auto show = [=] {
        box->setText(LoadText(519) + QString::number(period + 1));
        const CarFunSet& now = record();
        const int startHour = now.ParkPeriod_StartHour[period], startMinute = now.ParkPeriod_StartMin[period];
        const int endHour = now.ParkPeriod_EndHour[period], endMinute = now.ParkPeriod_EndMin[period];
        const auto time = [](int hour, int minute) {
            return QTime::isValid(hour, minute, 0) ? QTime(hour, minute) : QTime(0, 0);
        };
        start->setTime(time(startHour, startMinute));
        end->setTime(time(endHour, endMinute));
        box->setChecked(startHour || startMinute || endHour || endMinute);
        enable(box->isChecked());
        *shown = read();
    };
    const auto take = [=] {
        const Times now = read();
        if (now == std::exchange(*shown, now))
            return;
        const auto& [isOn, from, to] = now;
        CarFunSet& after = record();
        after.ParkPeriod_StartHour[period] = quint8(isOn ? from.hour() : 0);
        after.ParkPeriod_StartMin[period] = quint8(isOn ? from.minute() : 0);
        after.ParkPeriod_EndHour[period] = quint8(isOn ? to.hour() : 0);
        after.ParkPeriod_EndMin[period] = quint8(isOn ? to.minute() : 0);
    };
    addValue(show, take);
}

CGPSAlarmSubLock::CGPSAlarmSubLock(const TerminalRecord& record)
{
    limitNumber(addCount(521, 4, placeOf(record, &CarFunSet::LockStateUpdatetime)), 0, 3600);
    addUnit(517);
    addChoice(523, {881, 882},
              {[record] { return qint64(record().RecordLockState != 0); },
               [record](qint64 index) { record().RecordLockState = int(index); }});
}
