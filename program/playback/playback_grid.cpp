#include "program/playback/playback_grid.h"

CMngPlayBack::CMngPlayBack(CDunmarrowApp& app, RecordGroup& group)
{
    for (int i = 0; i < RecordGroup::Size; ++i) {
        auto window = new CDlgPlayBack(app, group.channel(i));
        addWindow(window);
        window->ReloadTexts(); // now that it has its number
    }
}
