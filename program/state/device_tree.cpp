#include "program/state/device_tree.h"

#include "support/base/time.h"

using namespace std::chrono_literals;

namespace {
constexpr auto retryPause = 200ms;
/// How often a domain or area is asked for that the platform refuses to tell; then it counts as silent.
constexpr int mostTries = 5;
/// A lost connection looks like a silent area at first; it is told of within this time.
constexpr auto lossPause = 500ms;
constexpr auto silentPause = 30s;

bool isTreeDevice(const VideoRequest& device)
{
    return device.PuCategory == 0 || device.PuCategory == 1 || device.PuCategory == 3;
}

bool isShown(ChannelType type)
{
    return type == ChannelType::Video || type == ChannelType::SubStream || type == ChannelType::AlarmInput ||
           type == ChannelType::AlarmOutput;
}
} // namespace

DeviceTree::DeviceTree(LibInstance& library, CManageList& devices) : library(library), devices(devices)
{
    retry.setSingleShot(true);
    connect(&retry, &QTimer::timeout, this, &DeviceTree::ask);
    reminder.setSingleShot(true);
    connect(&reminder, &QTimer::timeout, this, &DeviceTree::askSilent);
}

void DeviceTree::load()
{
    stop();
    devices.BeginReplace();
    branches = {Branch()};
    loading = true;
    emit began();
    ask();
}

void DeviceTree::stop()
{
    for (BackgroundRequest& request : requests)
        request.cancel();
    building.cancel();
    retry.stop();
    reminder.stop();
    loading = false;
    entries.clear();
    branches.clear();
    visited.clear();
    unanswered.clear();
}

void DeviceTree::clear()
{
    stop();
    tree.clear();
    silent.clear();
    devices.RemoveAll();
}

void DeviceTree::ask()
{
    bool waiting = retry.isActive();
    for (BackgroundRequest& request : requests) {
        if (!request.isRunning() && !branches.empty() && !retry.isActive()) {
            const Branch branch = branches.front();
            branches.pop_front();
            request.start(
                [&library = library, branch] { return GetDeviceList(library, branch.id, branch.kind); },
                [this, branch](Answer<std::vector<DEVICE_NODE>> answer) {
                    if (answer)
                        take(branch, std::move(answer.value));
                    else
                        askAgain(branch, answer.result);
                    ask();
                });
        }
        waiting = waiting || request.isRunning();
    }
    if (loading && !waiting)
        finish();
}

void DeviceTree::askAgain(Branch branch, KestriloResult result)
{
    const bool isTop = branch.id.isEmpty(); // there is no tree without it
    if (result == KestriloResult::NoAnswer && !isTop) {
        unanswered.push_back(branch);
        retry.start(lossPause);
    } else if (result == KestriloResult::SendFailed || isTop || ++branch.tries < mostTries) {
        branches.push_front(branch);
        retry.start(retryPause);
    } else {
        unanswered.push_back(branch);
        return;
    }
    emit failed(result);
}

void DeviceTree::askSilent()
{
    const Branch branch = silent.front();
    requests.front().start(
        [&library = library, branch] { return GetDeviceList(library, branch.id, branch.kind); },
        [this](const Answer<std::vector<DEVICE_NODE>>& answer) {
            if (answer)
                return load();
            std::rotate(silent.begin(), silent.begin() + 1, silent.end());
            reminder.start(Clock::nap(silentPause));
        });
}

void DeviceTree::take(const Branch& branch, std::vector<DEVICE_NODE> nodes)
{
    int parent = branch.entry;
    int device = -1;
    for (DEVICE_NODE& node : nodes) {
        const bool isTop = entries.empty();
        const int index = int(entries.size());
        switch (node.kind) {
        case DeviceNodeKind::Domain:
        case DeviceNodeKind::Area: {
            const QString id = node.kind == DeviceNodeKind::Domain ? node.DomainID : node.AreaID;
            // The rest of the first answer already tells what is below the top. An id that was seen before
            // would lead round in circles.
            if (visited.insert({node.kind, id}).second && !isTop)
                branches.push_back({id, node.kind, index});
            device = -1;
            entries.push_back({std::move(node), parent, true});
            break;
        }
        case DeviceNodeKind::Device:
            device = isTreeDevice(node.device) ? index : -1;
            if (device != -1)
                entries.push_back({std::move(node), parent, true});
            break;
        case DeviceNodeKind::Channel: {
            const ChannelType type = node.device.GUType;
            if (device != -1 &&
                (isShown(type) || type == ChannelType::Locks || type == ChannelType::Position))
                entries.push_back({std::move(node), device, isShown(type)});
            break;
        }
        }
        if (isTop && !entries.empty())
            parent = 0;
    }
}

void DeviceTree::finish()
{
    if (entries.empty()) {
        branches = {Branch()};
        retry.start(retryPause);
        emit foundEmpty();
        return;
    }
    // For a large fleet this takes a while.
    building.start(
        [entries = std::exchange(entries, {})]() mutable {
            DeviceNodes list;
            std::vector<Node> nodes;
            std::vector<int> places; // of each entry in the tree
            for (Entry& entry : entries) {
                places.push_back(int(nodes.size()));
                if (entry.shown)
                    nodes.push_back(
                        {int(list.all.size()), entry.parent < 0 ? -1 : places[size_t(entry.parent)]});
                list.add(std::move(entry.node));
            }
            return std::pair(std::move(list), std::move(nodes));
        },
        [this](std::pair<DeviceNodes, std::vector<Node>> built) {
            auto& [list, nodes] = built;
            const int first = devices.Replace(list);
            for (Node& node : nodes)
                node.position += first;
            tree = std::move(nodes);
            silent = std::exchange(unanswered, {});
            if (!silent.empty())
                reminder.start(Clock::nap(silentPause));
            loading = false;
            runInBackground([old = std::move(list)] {}); // and so does this
            emit loaded();
        });
}
