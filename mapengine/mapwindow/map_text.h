#pragma once

#include <QString>

#include "mapengine/mapwindow/export.h"

/// A text of the map's windows, from any thread; see assets/texts/map.tsv. Null before any are loaded.
MAPWINDOW_EXPORT QString MapText(quint32 number);

/// Loads the texts of a language, for all windows. False, and the texts stay, when the file cannot be read.
MAPWINDOW_EXPORT bool LoadMapTexts(const QString& path);
