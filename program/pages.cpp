#include "program/pages.h"

#include "program/live/page_preview.h"
#include "program/views/child_view.h"
#include "program/views/page_to_come.h"

void addPages(CChildView& view, CDunmarrowApp& app)
{
    view.addPage(CPage::Live, new CPagePreview(app));
    view.addPage(CPage::RecordPlayback, new PageToCome(58));
    view.addPage(CPage::PicturePlayback, new PageToCome(59));
}
