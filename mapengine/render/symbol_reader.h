#pragma once

#include "mapengine/render/symbol_library.h"

// Read the two kinds of file of a symbol library into it. Of two styles with the same key the first one read
// stays. A damaged file gives what stands before the damage.

/// A shape file (.sp).
RENDER_EXPORT void readShapes(QByteArrayView file, CSymbolLib& library);
/// A symbol file (.sl): all other styles. They refer to shapes read before.
RENDER_EXPORT void readSymbols(QByteArrayView file, CSymbolLib& library);
