#pragma once

#include <memory>
#include <vector>

#include "mapengine/map/export.h"

class CGeoCommand;
class CGeoLayer;
class CGeoMap;

/// The steps that can be taken back, and those that can be taken again. Each map has one. Steps go with their
/// layer or its store, and when an edit is cancelled or cannot be committed: then those of all layers whose
/// datasets share that edit. Hosts redraw the map afterwards.
class MAP_EXPORT CUnReDoManager
{
public:
    explicit CUnReDoManager(CGeoMap& map);
    ~CUnReDoManager();

    /// Records a change; null is none. What could be taken again is forgotten.
    void AddCmd(std::unique_ptr<CGeoCommand> command);

    // These first give up a drag that is under way. False when there is no step, and when a store refuses it
    // for the moment: then it stays where it was. One that its store can't take any more is dropped, and the
    // next one's turn comes: its edit was saved and no other is open, or the file takes only new features.
    bool Undo();
    bool Redo();

    bool CanUndo();
    bool CanRedo();
    /// Whether one of the steps, in either direction, changes a layer.
    bool MayChange(const CGeoLayer& layer);
    void Clear();

private:
    using Steps = std::vector<std::unique_ptr<CGeoCommand>>;

    void forgetEnded();
    bool step(Steps& from, Steps& to, bool (CGeoCommand::*change)());

    CGeoMap& map;
    Steps undone;
    Steps done;
};
