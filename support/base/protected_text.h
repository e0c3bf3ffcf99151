#pragma once

#include <optional>

#include <QString>

#include "support/base/export.h"

/// Text that only this user of the machine can read: encrypted with a key in a file of their own, and refused
/// when anything changed it.

/// Nothing when the key can neither be read nor made.
BASE_EXPORT std::optional<QString> ProtectText(const QString& text);
/// Nothing when another user protected it, or when it is damaged.
BASE_EXPORT std::optional<QString> UnprotectText(const QString& protectedText);
