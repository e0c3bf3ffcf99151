/*
 * Declares the dialog with the state of one analysis, which passes from the alarms through the
 * spots to the rows and addresses.
 */
#pragma once

#include "program/controls/cu_dialog.h"
#include "program/fleet/hot_spots.h"
#include "program/state/centre_log.h"
#include "program/state/dunmarrow_app.h"
#include "program/state/track_addresses.h"

class CDlgLogMap;
class CNumEdit;
class CSortListCtrl;
class EmptyNote;
class LogTimeSpan;
class QLabel;
class QPushButton;
class QTreeWidgetItem;
class VehicleBox;

/// Finds the places where vehicles raised fuel-theft alarms again and again.
class CAnalyseHotOil : public CCuDialog
{
    Q_OBJECT

public:
    CAnalyseHotOil(CDunmarrowApp& app, QWidget* parent);

    void ReloadTexts() override;
    void ResetContent() override { close(); }

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    // A spot together with the name of its vehicle, as HotOilSpot does not tell whose it is.
    struct Spot
    {
        QString vehicle;
        HotOilSpot place;
    };
    void start();
    void stop();
    void findSpots(double metres, int least);
    void listSpots();
    void setRunning(bool next);
    void tell(Theme::Look look, const QString& text);
    void clear();
    void exportRows();

    CDunmarrowApp& app;
    LogTimeSpan* span;
    QLabel* vehicleLabel;
    VehicleBox* vehicle;
    QLabel* countLabel;
    CNumEdit* leastCount;
    QLabel* rangeLabel;
    CNumEdit* range; ///< metres
    QPushButton* startButton;
    QPushButton* exportButton;
    QLabel* progress;
    // Has to be declared before emptyNote, whose initialiser uses it: members are initialised in
    // the order of declaration.
    CSortListCtrl* list;
    EmptyNote* emptyNote;
    CDlgLogMap* map;

    bool isRunning = false;
    bool isIncomplete = false; ///< the platform did not send all alarms
    QString asked;             ///< the vehicle that was analysed; empty: all
    CentreLog<AlarmLogQuery> log;
    // Collected while the log is read; findSpots() takes them away, and stop() drops them.
    std::map<DeviceId, std::vector<HotOilAlarm>> alarms;
    BackgroundRequest grouping;
    TrackAddresses addresses; ///< of the spots
    std::vector<Spot> spots;
    // Same index as spots. The list owns the items, so the pointers last until listSpots() clears
    // it.
    std::vector<QTreeWidgetItem*> rows; ///< of each spot
};
