/*
 * Declares a dialog that holds a RecordAnalysis, a form for the request, and the widgets that show
 * the outcome as rows split into pages.
 */
#pragma once

#include "program/controls/cu_dialog.h"
#include "program/fleet/record_analysis.h"

class CDunmarrowApp;
class QComboBox;
class QLabel;
class QPushButton;
class RecordForm;

/// Shows for a day which vehicles recorded their positions, and at which times.
class CAnalyseDataDlg : public CCuDialog
{
    Q_OBJECT

public:
    CAnalyseDataDlg(CDunmarrowApp& app, QWidget* parent);

    void ReloadTexts() override;
    // Resetting goes by way of close(), and so through closeEvent().
    void ResetContent() override { close(); }

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    using State = CGpsInfoTimeCtrl::State;

    void query();
    void clear();
    void updateButtons();
    void showCounts();
    void showPages();

    // Held by reference: the application object has to outlive the dialog.
    CDunmarrowApp& app;
    RecordAnalysis analysis;
    RecordForm* form;
    QPushButton* queryButton;
    QLabel* vehicleLegend;
    QLabel* dataLegend;
    QLabel* status;
    CGpsInfoTimeCtrl* rows;
    QPushButton* previousButton;
    QComboBox* pageList;
    QPushButton* nextButton;
};
