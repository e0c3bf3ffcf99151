#include "program/views/device_search.h"

#include "program/views/device_tree_view.h"

namespace {
std::vector<TreeSearch::Match> search(const DeviceModel& model, const QString& text, int most)
{
    std::vector<TreeSearch::Match> matches;
    for (const QModelIndex& index : model.search(text, most)) {
        const auto node = model.node(index);
        const bool isChannel = node && node->kind == DeviceNodeKind::Channel;
        matches.push_back(
            {isChannel ? node->device.PUName + u' ' + node->device.GUName : index.data().toString(),
             model.id(index).text()});
    }
    return matches;
}
} // namespace

DeviceSearch::DeviceSearch(DeviceTreeView& tree)
    : TreeSearch(
          {.view = &tree,
           .hint = 1392,
           .nothingFound = 1410,
           .find = [&tree](const QString& text, int most) { return ::search(tree.devices(), text, most); },
           .select = [&tree](const QString& id) { tree.select(DeviceId(id)); }})
{
}
