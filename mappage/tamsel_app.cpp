/*
 * Hands out the one shared application object, whose options are copied in and out under a mutex
 * so that no thread sees them half changed.
 */
#include "mappage/tamsel_app.h"

#include "mappage/gis_map_page.h"

CTamselApp& CTamselApp::GetInstance()
{
    static CTamselApp app;
    return app;
}

GIS_LIB_OPTION CTamselApp::GetOptions() const
{
    const std::scoped_lock lock(mutex);
    return options;
}

void CTamselApp::SetOptions(const GIS_LIB_OPTION& newOptions)
{
    const std::scoped_lock lock(mutex);
    options = newOptions;
}

void CTamselApp::RedrawPages() const
{
    for (CGisMapPage* page : pages)
        page->GetMap().FreshExtern();
}
