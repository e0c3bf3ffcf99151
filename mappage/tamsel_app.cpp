#include "mappage/tamsel_app.h"

#include "langstrings/language.h"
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

bool CTamselApp::SetLanguage(const QString& path)
{
    const int loaded = InitLanguageLibW(path);
    if (!loaded)
        return false;
    const std::scoped_lock lock(mutex);
    ReleaseLanguageLib(std::exchange(language, loaded));
    return true;
}

QString CTamselApp::GetText(quint32 number) const
{
    const std::scoped_lock lock(mutex);
    return LoadStringFromXmlW(language, number);
}

void CTamselApp::RedrawPages() const
{
    for (CGisMapPage* page : pages)
        page->GetMap().FreshExtern();
}
