#pragma once

#include "program/alarmlog/log_list.h"
#include "program/alarmlog/log_pages.h"
#include "program/state/dunmarrow_app.h"
#include "program/views/log_time_span.h"
#include "program/views/settings_page.h"

class QComboBox;
class QLabel;
class QPushButton;

/// The operation log that the program keeps on this machine, page by page, each with its newest row on top.
class CLogLocalDlg : public SettingsPage
{
    Q_OBJECT

public:
    explicit CLogLocalDlg(CDunmarrowApp& app);

    void load() override;
    void discard() override { ClearList(); }
    void ReloadTexts() override;

private:
    void ClearList();
    void query();
    void move(CRecordCtrl::Move where);
    void show(int start, const std::vector<LOG_INFO>& rows);

    LOG_FILTER filter;
    LogPages pages;
    BackgroundRequest reading;
    LogTimeSpan* span;
    QLabel* typeLabel;
    QComboBox* type; ///< as LOG_FILTER::LogType
    QPushButton* queryButton;
    CRecordCtrl* pager;
    LogList* list;
    QLabel* status;
};
