#pragma once

#include "program/state/dunmarrow_app.h"
#include "program/views/station_model.h"
#include "program/views/tree_place.h"

class EmptyNote;
class FootNote;

/// A view of the petrol stations. What is open, selected and in view stays so when they are loaded anew.
class StationTreeView : public QTreeView
{
    Q_OBJECT

public:
    explicit StationTreeView(CDunmarrowApp& app, bool hasChecks = false);

    StationModel& stations() { return model; }

    void ReloadTexts();

protected:
    CDunmarrowApp& app;
    StationModel model;

private:
    TreePlace<StationModel> place;
    EmptyNote* emptyNote;
    FootNote* footNote;
};
