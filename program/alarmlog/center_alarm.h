#pragma once

#include "program/alarmlog/centre_log_page.h"
#include "program/state/centre_log.h"

class CCheckComboBox;
class QButtonGroup;
class QCheckBox;
class QComboBox;
class QLineEdit;
class QRadioButton;
class VehicleBox;

/// The centre's alarm log of a vehicle or an area, or what it holds about electronic locks.
class CDlgCenterAlarm : public CentreLogPage
{
    Q_OBJECT

public:
    enum class Alarms
    {
        AllButLocks,
        Locks
    };
    CDlgCenterAlarm(CDunmarrowApp& app, Alarms alarms);

    void discard() override;
    void ReloadTexts() override;

protected:
    bool startQuery() override;
    void stopQuery() override { log.stop(); }
    QString exportName() const override;

private:
    bool byArea() const;
    int alarmType() const;
    void offerSubtypes();
    void chooseArea();
    void setArea(const QString& id, const QString& path);
    bool refuse(quint32 text);
    void take(const std::vector<AlarmEventLogRow>& rows);

    const Alarms alarms;
    CentreLog<AlarmLogQuery> log;

    QRadioButton* vehicleButton;
    QRadioButton* areaButton;
    VehicleBox* vehicle;
    QLineEdit* area;
    QPushButton* chooseButton;
    QString areaId;

    QLabel* typeLabel;
    QComboBox* type; ///< each with its AlarmType
    QLabel* subtypeLabel;
    CCheckComboBox* subtypes;
    QCheckBox* allSubtypes;

    QString asked; ///< the vehicle or area whose alarms are listed
};
