#pragma once

#include "netclient/devcontrol/car_param.h"
#include "program/devconfig/value_form.h"

class QTimeEdit;

/// What the vehicle terminal page shows at the moment.
using TerminalRecord = std::function<CarFunSet&()>;

/// Something that a terminal watches over while it is switched on: a check box, and limits that are all 0
/// when it is off. They are rows of a form.
class TerminalWatch : public QObject
{
    Q_OBJECT

public:
    TerminalWatch(ValueForm& form, quint32 name);

    struct Range
    {
        int least = 0;
        int most = 0;
        int usual = 0;    ///< when it is switched on without a valid one
        int decimals = 0; ///< not compared: 200.99 is no more than 200
        int digits = 4;   ///< that can be typed
    };
    /// The first limit tells whether the watch is on.
    void addLimit(quint32 name, const QString& unit, const Place<double>& value, const Range& range);
    /// Another control that can be used only while the watch is on.
    void add(QWidget* control) { others.push_back(control); }

signals:
    /// The operator switched it off: what belongs to it is emptied.
    void switchedOff();

private:
    struct Limit
    {
        CNumEdit* edit;
        Place<double> value;
        Range range;
        QString shown;
    };
    void show();
    void take();
    void enable();

    ValueForm& form;
    QCheckBox* box;
    std::vector<Limit> limits;
    std::vector<QWidget*> others;
    bool wasOn = false;
};

/// Speeding.
class CGPSAlarmSubSpeeding : public ValueForm
{
public:
    explicit CGPSAlarmSubSpeeding(const TerminalRecord& record);
};

/// Driving without a rest.
class CGPSAlarmSubTired : public ValueForm
{
public:
    explicit CGPSAlarmSubTired(const TerminalRecord& record);
};

/// Hard braking and, in the edition for locks, parking too long.
class CGPSAlarmSubBrake : public ValueForm
{
public:
    CGPSAlarmSubBrake(const TerminalRecord& record, bool withParking);
};

/// Four spans of a day.
class CGPSAlarmSubTimeset : public ValueForm
{
public:
    explicit CGPSAlarmSubTimeset(const TerminalRecord& record);

private:
    void addPeriod(const TerminalRecord& record, size_t period);
};

/// What the terminal tells and shows of its electronic locks.
class CGPSAlarmSubLock : public ValueForm
{
public:
    explicit CGPSAlarmSubLock(const TerminalRecord& record);
};

/// Keeps what is typed into a field within a range, once the operator leaves it.
void limitNumber(CNumEdit* edit, int least, int most, int decimals = 0);
