#pragma once

#include <array>
#include <deque>
#include <set>
#include <vector>

#include <QObject>
#include <QTimer>

#include "netclient/services/devices.h"
#include "program/state/device_list.h"
#include "support/base/background.h"

/// Loads the platform's device tree into the device list, and tells how the nodes hang together. Lives on the
/// GUI thread.
class DeviceTree : public QObject
{
    Q_OBJECT

public:
    DeviceTree(LibInstance& library, CManageList& devices);

    /// A domain, area, device, video channel, alarm input or alarm output. Parents stand before their
    /// children, and children in the platform's order.
    struct Node
    {
        int position; ///< in the device list
        int parent;   ///< index in nodes(); -1 at the top
    };
    const std::vector<Node>& nodes() const { return tree; }

    /// Asks for everything, until the platform has told it. What was loaded before stays until then. A domain
    /// or area that doesn't answer is left out, and asked for again later: then everything is loaded anew.
    void load();
    /// Nothing is left out: a device that isn't there is gone.
    bool isComplete() const { return silent.empty(); }
    /// Stops loading; what was loaded before stays.
    void stop();
    /// Stops loading and empties the device list.
    void clear();

signals:
    void began();
    void loaded();
    /// The platform does not answer, or refuses; it is asked again.
    void failed(KestriloResult result);
    /// The user may see nothing so far; it is asked again.
    void foundEmpty();

private:
    struct Entry
    {
        DEVICE_NODE node;
        int parent;
        bool shown; ///< otherwise only in the device list
    };
    struct Branch
    {
        QString id; ///< empty: the top of the tree
        DeviceNodeKind kind = DeviceNodeKind::Domain;
        int entry = -1;
        int tries = 0;
    };

    void ask();
    void askAgain(Branch branch, KestriloResult result);
    void askSilent();
    void take(const Branch& branch, std::vector<DEVICE_NODE> nodes);
    void finish();

    LibInstance& library;
    CManageList& devices;
    std::vector<Node> tree;

    bool loading = false;
    std::deque<Entry> entries; ///< of the tree that is being loaded
    std::deque<Branch> branches;
    std::set<std::pair<DeviceNodeKind, QString>> visited;
    std::vector<Branch> unanswered;
    std::vector<Branch> silent; ///< left out of the tree that was loaded last
    std::array<BackgroundRequest, 4> requests;
    QTimer retry;
    QTimer reminder; ///< asks a silent branch again
    BackgroundRequest building;
};
