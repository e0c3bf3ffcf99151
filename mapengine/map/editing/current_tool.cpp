#include "mapengine/map/editing/current_tool.h"

void CurrentTool::Set(std::unique_ptr<CGeoTools> tool)
{
    if (current && !std::exchange(leaving, true)) {
        current->OnDeActive(); // may well set another one
        leaving = false;
    }
    if (tool->temporary && current)
        tool->previous = std::move(current->temporary ? current->previous : current);
    Replace(std::move(tool));
}

void CurrentTool::Replace(std::unique_ptr<CGeoTools> tool)
{
    if (current)
        old.push_back(std::move(current));
    current = std::move(tool);
    current->BreakDrag(); // it may have been in the middle of one when another tool took its place
    current->OnActive();
}
