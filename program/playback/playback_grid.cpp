#include "program/playback/playback_grid.h"

#include <QDragEnterEvent>

#include "program/views/dragged_node.h"

CMngPlayBack::CMngPlayBack(CDunmarrowApp& app, RecordGroup& group) : app(app)
{
    for (int i = 0; i < RecordGroup::Size; ++i) {
        auto window = new CDlgPlayBack(app, group.channel(i));
        addWindow(window);
        window->ReloadTexts(); // now that it has its number
    }
    setAcceptDrops(true);
}

void CMngPlayBack::dragEnterEvent(QDragEnterEvent* event)
{
    event->setAccepted(draggedNode(event->mimeData(), app.devices).has_value());
}

void CMngPlayBack::dropEvent(QDropEvent*)
{
    emit deviceDropped();
}
