#pragma once

#include <QString>

/// "1.0.0"
QString GetFileVersionText();

/// "2026-03-07 09:05:01"
QString GetBuildTime();

/// Whether a server offers a newer client than this version; an unreadable offer is none.
bool IsNewerVersion(const QString& offered, const QString& own);
