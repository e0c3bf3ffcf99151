#pragma once

#include "netclient/devcontrol/stream_param.h"
#include "program/devconfig/item_page.h"

/// Which cameras are recorded.
class CRecordParam : public CameraPage<RecordParam>
{
    Q_OBJECT

public:
    explicit CRecordParam(CDunmarrowApp& app);
};

/// In which hours of the week a camera is recorded, and why.
class CRecordSchedule : public CameraPage<ScheduleParam>
{
    Q_OBJECT

public:
    explicit CRecordSchedule(CDunmarrowApp& app);

    void ReloadTexts() override;

private:
    void addHours(quint32 name, Theme::Colour colour, WeekHours VxPlat_SoleScheduleSet_t::*hours);
    void copyDay(const std::vector<int>& to);

    ItemChoice* day;
};

/// The stream that a camera records.
class CRecordMainStream : public CameraPage<MainStreamParam>
{
    Q_OBJECT

public:
    explicit CRecordMainStream(CDunmarrowApp& app);

private:
    void valuesShown() override;
    EditedRecord<MainStreamParam>::Check checkOfBoth() const override;

    QComboBox* resolution;
    QComboBox* rate;
    QComboBox* bitrate;
};
