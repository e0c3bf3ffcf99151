#pragma once

#include "program/playback/playback_window.h"
#include "program/state/record_group.h"
#include "program/views/window_grid.h"

/// The four playback windows.
class CMngPlayBack : public GridOf<CDlgPlayBack>
{
    Q_OBJECT

public:
    CMngPlayBack(CDunmarrowApp& app, RecordGroup& group);
};
