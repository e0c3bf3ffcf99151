#pragma once

#include "mapengine/map/editing/geo_tools.h"

/// The tool that the mouse drives. A tool may replace itself while it is at work: it is deleted later.
class CurrentTool
{
public:
    CGeoTools* Get() const { return current.get(); }

    /// A temporary tool keeps the one before it, to return to.
    void Set(std::unique_ptr<CGeoTools> tool);
    /// The same without telling the one before it, which is given up.
    void Replace(std::unique_ptr<CGeoTools> tool);

    /// Lets the tool do something.
    template <typename Work>
    void Call(Work work)
    {
        if (running == 0)
            old.clear();
        ++running;
        if (current)
            work(*current);
        --running;
    }

private:
    std::unique_ptr<CGeoTools> current;
    std::vector<std::unique_ptr<CGeoTools>> old;
    int running = 0;
    bool leaving = false; ///< the current tool is being told to end
};
