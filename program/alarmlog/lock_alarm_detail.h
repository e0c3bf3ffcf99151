#pragma once

#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"
#include "program/state/track_addresses.h"

class LogList;
class QPushButton;

/// The positions of a recorded drive around a lock alarm, with their addresses on request.
class CLockAlarmDetail : public CCuDialog
{
    Q_OBJECT

public:
    CLockAlarmDetail(CDunmarrowApp& app, TrackAddresses& track, QWidget* parent);

    /// Whose lock it is, for the name of an exported file.
    void setName(const QString& next) { name = next; }

    void ReloadTexts() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void fill();
    void showAddresses(int first, int last);
    void updateButtons();

    CDunmarrowApp& app;
    TrackAddresses& track;
    QString name;
    QPushButton* lookUpButton;
    QPushButton* exportButton;
    LogList* list;
};
