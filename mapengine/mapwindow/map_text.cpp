/*
 * Keeps one loaded language for the whole process; the mutex guards its number between lookups and
 * a change of language.
 */
#include "mapengine/mapwindow/map_text.h"

#include <mutex>

#include "langstrings/language.h"

static std::mutex mutex;
static int language = 0;

QString MapText(quint32 number)
{
    const std::scoped_lock lock(mutex);
    return LoadStringFromXmlW(language, number);
}

bool LoadMapTexts(const QString& path)
{
    // Loaded outside the lock, so lookups needn't wait for the file.
    const int loaded = InitLanguageLibW(path);
    if (!loaded)
        return false;
    const std::scoped_lock lock(mutex);
    ReleaseLanguageLib(std::exchange(language, loaded));
    return true;
}
