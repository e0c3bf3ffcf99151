#pragma once

#include <QString>

#include "langstrings/export.h"

/// Interface texts by number. A language file is loaded once and then asked for its texts, from any thread;
/// a text that was handed out stays good after the language is released.

/// Loads a language file: UTF-8 XML with the root "StringTable". The texts are its "string" elements with an
/// "id", at any depth, counted from 0 in document order; what the id says plays no part. Returns the
/// language's handle (1 or more, never reused), or 0 when the file cannot be read.
MORWICK_EXPORT int InitLanguageLibW(const QString& path);

/// A text; empty when the language has none of that number, null when the handle is not a loaded language.
MORWICK_EXPORT QString LoadStringFromXmlW(int language, quint32 number);

/// Forgets a language; any other number changes nothing.
MORWICK_EXPORT void ReleaseLanguageLib(int language);
