/*
 * Keeps two stacks of commands, newest last: undoing and redoing are the same step with the stacks
 * swapped, and a new command empties the redo stack. Queries and steps first drop commands that no
 * longer hold.
 */
#include "mapengine/map/editing/undo_manager.h"

#include "mapengine/map/core/geo_map.h"
#include "mapengine/map/editing/edit_commands.h"

CUnReDoManager::CUnReDoManager(CGeoMap& map) : map(map) {}

// Defined here because deleting the commands needs the full CGeoCommand, which the header only
// declares.
CUnReDoManager::~CUnReDoManager() = default;

void CUnReDoManager::AddCmd(std::unique_ptr<CGeoCommand> command)
{
    if (!command)
        return;
    done.push_back(std::move(command));
    undone.clear();
}

void CUnReDoManager::Clear()
{
    done.clear();
    undone.clear();
}

void CUnReDoManager::forgetEnded()
{
    for (Steps* steps : {&done, &undone})
        std::erase_if(*steps, [](const auto& command) { return !command->Holds(); });
}

bool CUnReDoManager::CanUndo()
{
    forgetEnded();
    return !done.empty();
}

bool CUnReDoManager::CanRedo()
{
    forgetEnded();
    return !undone.empty();
}

bool CUnReDoManager::MayChange(const CGeoLayer& layer)
{
    forgetEnded();
    const auto changes = [&layer](const auto& command) { return command->Changes(layer); };
    return std::ranges::any_of(done, changes) || std::ranges::any_of(undone, changes);
}

bool CUnReDoManager::Undo()
{
    return step(done, undone, &CGeoCommand::Undo);
}

bool CUnReDoManager::Redo()
{
    return step(undone, done, &CGeoCommand::Redo);
}

bool CUnReDoManager::step(Steps& from, Steps& to, bool (CGeoCommand::*change)())
{
    map.BreakDrag();
    for (forgetEnded(); !from.empty(); forgetEnded()) {
        std::unique_ptr<CGeoCommand> last = std::move(from.back());
        from.pop_back();
        const bool isDone = (*last.*change)();
        // A refused command returns to the top of its own stack if it may come later; otherwise it
        // is destroyed and the loop tries the one below. With A and B done and B refused for good,
        // A is undone.
        if (isDone || last->MayComeLater()) {
            (isDone ? to : from).push_back(std::move(last));
            return isDone;
        }
    }
    return false;
}
