#pragma once

#include "support/base/xml.h"

/// Documents of the operator that other versions of the client read too: they say that they are UTF-8, but
/// are written in the Chinese code page.

/// Nothing when the file is missing or damaged.
std::optional<XmlElement> readGbkXml(const QString& path);
/// Characters that the code page lacks are kept as references. On failure the old file stays, and error says
/// why.
bool writeGbkXml(const QString& path, const XmlElement& root, QString* error = nullptr);
