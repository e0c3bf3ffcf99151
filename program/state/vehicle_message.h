#pragma once

#include <QObject>
#include <QStringList>

#include "netclient/session/session.h"
#include "program/state/deliveries.h"
#include "program/state/group_requests.h"
#include "program/state/orders.h"
#include "support/records/device_node.h"

/// Writes a message to the terminals of vehicles. GUI thread.
class VehicleMessage : public QObject
{
    Q_OBJECT

public:
    VehicleMessage(LibInstance& library, Deliveries& deliveries);

    /// Where a terminal shows it; these add up.
    enum Purpose : int
    {
        Display = 1,
        DotMatrix = 2,
        Voice = 4
    };
    /// Line breaks are sent as blanks. Only one message is on its way at a time.
    void send(const std::vector<VideoRequest>& vehicles, const QString& text, int purpose);
    /// Vehicles to which it was not sent yet don't get it, and count as failed.
    void cancel();
    bool isRunning() const { return !vehicles.empty(); }

signals:
    void progress(int done, int all);
    /// With the vehicles that did not get it, and those that may have got it, but did not answer.
    void finished(const std::vector<VideoRequest>& failed, const std::vector<VideoRequest>& unknown);

private:
    void withdraw();
    void finish();

    LibInstance& library;
    Deliveries& deliveries;
    GroupRequests requests;
    std::vector<VideoRequest> vehicles;                  ///< none when no message is on its way
    std::vector<std::optional<OrderEnd>> ends;           ///< of each of them, once it is known
    std::shared_ptr<std::vector<SendingPermit>> permits; ///< for each of them
    std::vector<std::shared_ptr<void>> onTheirWay;       ///< to each, until it has answered
};
