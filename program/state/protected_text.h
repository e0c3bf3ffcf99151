#pragma once

#include <optional>

#include <QString>

/// Text that only this user of the machine can read: encrypted with a key in a file of their own, and refused
/// when anything changed it.

/// Nothing when the key can neither be read nor made.
std::optional<QString> ProtectText(const QString& text);
/// Nothing when another user protected it, or when it is damaged.
std::optional<QString> UnprotectText(const QString& protectedText);
