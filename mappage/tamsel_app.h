#pragma once

#include <mutex>

#include "mappage/map_objects.h"

/// What all map pages share. It belongs to the GUI thread, but any thread may ask for options and texts.
class CTamselApp
{
public:
    static CTamselApp& GetInstance();

    GIS_LIB_OPTION GetOptions() const;
    void SetOptions(const GIS_LIB_OPTION& options);

    /// False, and the texts stay, when the file cannot be read.
    bool SetLanguage(const QString& path);
    /// A text of the interface; see assets/texts/map.tsv.
    QString GetText(quint32 number) const;

    std::vector<CGisMapPage*> pages;
    MapObjects objects;
    /// After a change of the objects.
    void RedrawPages() const;

private:
    mutable std::mutex mutex; ///< of what follows
    GIS_LIB_OPTION options;
    int language = 0;
};

/// Tells the host of a page something, by which the page may end: nothing of it is used afterwards.
template <typename... Told, typename... Values>
void TellHost(std::function<void(Told...)> event, Values... values)
{
    if (event)
        event(values...);
}

inline QString MapText(quint32 number)
{
    return CTamselApp::GetInstance().GetText(number);
}
