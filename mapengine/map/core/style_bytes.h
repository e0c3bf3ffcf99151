#pragma once

#include "mapengine/render/style_records.h"
#include "support/base/bytes.h"

// The bytes in which stores and workspaces keep styles: a word of flags and behind it those fields that
// differ from the defaults.

void WriteStyle(ByteWriter& writer, const SYMBOL_STYLE& style);
void WriteStyle(ByteWriter& writer, const LABEL_INFO& style);
/// Fields that are not there keep their values. False, and nothing changed, when these are no bytes of a
/// style.
bool ReadStyle(ByteReader& reader, SYMBOL_STYLE& style);
bool ReadStyle(ByteReader& reader, LABEL_INFO& style);
