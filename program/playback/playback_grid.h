#pragma once

#include "program/playback/playback_window.h"
#include "program/state/record_group.h"
#include "program/views/window_grid.h"

/// The four playback windows. A vehicle can be dropped on them.
class CMngPlayBack : public GridOf<CDlgPlayBack>
{
    Q_OBJECT

public:
    CMngPlayBack(CDunmarrowApp& app, RecordGroup& group);

signals:
    /// It is selected in the device tree, too.
    void deviceDropped();

protected:
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    CDunmarrowApp& app;
};
