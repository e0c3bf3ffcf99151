#pragma once

#include <vector>

#include <QScrollBar>
#include <QTreeView>

/// What is open, selected and in view in a tree, so that it is the same after its model was reset. The model
/// names its items: id(index) and find(id).
template <typename Model>
class TreePlace
{
public:
    void keep(const QTreeView& tree, const Model& model)
    {
        expanded.clear();
        keepExpanded(tree, model, {});
        current = model.id(tree.currentIndex());
        scrolled = tree.verticalScrollBar()->value();
    }

    /// The top is open in any case.
    void restore(QTreeView& tree, const Model& model)
    {
        tree.expand(model.index(0, 0));
        for (const Id& id : expanded)
            tree.expand(model.find(id));
        if (const QModelIndex index = model.find(current); index.isValid())
            tree.setCurrentIndex(index);
        tree.doItemsLayout(); // else it doesn't reach as far as before
        tree.verticalScrollBar()->setValue(scrolled);
    }

private:
    using Id = decltype(std::declval<const Model&>().id(QModelIndex()));

    void keepExpanded(const QTreeView& tree, const Model& model, const QModelIndex& parent)
    {
        for (int row = 0; row < model.rowCount(parent); ++row) {
            if (const QModelIndex index = model.index(row, 0, parent); tree.isExpanded(index)) {
                expanded.push_back(model.id(index));
                keepExpanded(tree, model, index);
            }
        }
    }

    std::vector<Id> expanded;
    Id current{};
    int scrolled = 0;
};
