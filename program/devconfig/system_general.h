#pragma once

#include <vector>

#include "program/controls/cu_dialog.h"

class QCheckBox;
class QComboBox;
class QDateEdit;
class QLabel;
class QPushButton;
class QTimeEdit;

/// Date, time, summer time and time server of a device. Devices have no command for these, so no window
/// offers the page.
class CSystemGeneral : public CCuDialog
{
    Q_OBJECT

public:
    CSystemGeneral();

    void ReloadTexts() override;

private:
    QDateEdit* makeDate();
    QTimeEdit* makeTime();
    QComboBox* makeCount(int last);
    void showFormats();
    void enableRows();

    QLabel* timeLabel;
    QDateEdit* date;
    QTimeEdit* time;
    QPushButton* now;
    QComboBox* dateFormat;
    QComboBox* timeFormat;

    QCheckBox* summerTime;
    QComboBox* mode;
    std::vector<QComboBox*> weekdays;
    std::vector<QWidget*> byWeek; ///< the controls of the first mode
    std::vector<QWidget*> byDate; ///< and of the second

    QCheckBox* useServer;
    QLabel* serverLabel;
    QComboBox* server;
    QLabel* zoneLabel;
    QComboBox* zone;
};
