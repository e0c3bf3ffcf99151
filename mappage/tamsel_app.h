#pragma once

#include <mutex>

#include "mappage/map_objects.h"

/// What all map pages share. It belongs to the GUI thread, but any thread may ask for options.
class CTamselApp
{
public:
    static CTamselApp& GetInstance();

    GIS_LIB_OPTION GetOptions() const;
    void SetOptions(const GIS_LIB_OPTION& options);

    std::vector<CGisMapPage*> pages;
    MapObjects objects;
    /// After a change of the objects.
    void RedrawPages() const;

private:
    mutable std::mutex mutex; ///< of the options
    GIS_LIB_OPTION options;
};

/// Tells the host of a page something, by which the page may end: nothing of it is used afterwards.
template <typename... Told, typename... Values>
void TellHost(std::function<void(Told...)> event, Values... values)
{
    if (event)
        event(values...);
}
