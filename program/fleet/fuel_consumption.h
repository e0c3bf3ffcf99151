#pragma once

#include "program/fleet/fuel_samples.h"
#include "program/state/track_reader.h"
#include "program/views/settings_page.h"

class CDunmarrowApp;
class CNumEdit;
class EmptyNote;
class QLabel;
class QLineEdit;
class QPushButton;
class RecordForm;
class RowTable;

/// How far a vehicle drove by its recorded positions, and the fuel that it
/// took.
class CDlgFuelConsumption : public SettingsPage
{
    Q_OBJECT

public:
    explicit CDlgFuelConsumption(CDunmarrowApp& app);

    void load() override;
    void discard() override { ResetResults(); }
    void ReloadTexts() override;

private:
    void query();
    void stop();
    void onEnded(TrackReader::End how, VodResult reason);
    void ResetResults();
    void compute();
    void exportRows();
    void updateButtons();

    CDunmarrowApp& app;
    RecordForm* form;
    QPushButton* queryButton;
    QPushButton* addressButton;
    QPushButton* exportButton;
    RowTable* list;
    EmptyNote* emptyNote;
    QLabel* status;
    QLabel* kmLabel;
    QLineEdit* km;
    QLabel* rateLabel;
    CNumEdit* rate; ///< litres for 100 km
    QLabel* litresLabel;
    QLineEdit* litres;
    QPushButton* computeButton;

    FuelSamples samples;
    TrackReader reader;
    VideoRequest asked; ///< the vehicle whose drive is listed
};
