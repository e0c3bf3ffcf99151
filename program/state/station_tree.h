#pragma once

#include <QObject>
#include <QTimer>

#include "netclient/session/session.h"
#include "program/state/station_cache.h"
#include "support/base/background.h"

/// Loads the platform's petrol stations into the station list. What was loaded before stays until all of it
/// has come. Lives on the GUI thread.
class StationTree : public QObject
{
    Q_OBJECT

public:
    StationTree(LibInstance& library, CManageStationList& stations);

    /// Brings the list up to date, and tries again when that fails. What the platform told the same user
    /// before is taken from the list or the cache, as long as nothing was changed there; with anew set it is
    /// asked for everything.
    void load(const QString& user, bool anew = false);
    /// Stops loading and empties the list.
    void clear();

    enum class State
    {
        Loading, ///< or nobody is signed in
        Loaded,
        Failed ///< until the next attempt
    };
    State state() const;

signals:
    void began();
    /// There are other stations now.
    void changed();
    /// The list is up to date, or why it is not.
    void ended(KestriloResult result);

private:
    struct Loaded;
    void take(const Loaded& answer);
    void keep(const StationCache& cache);

    LibInstance& library;
    CManageStationList& stations;
    StationCache known; ///< what the list holds, without the items
    BackgroundRequest request;
    BackgroundRequest writing;
    QTimer retry;
};
