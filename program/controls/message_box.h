#pragma once

#include <QString>

#include "support/base/seam.h"

/// Shows a message over the active window until it is answered. The program shows it with showMessage
/// (seam.h), so that a test can answer in its place.
bool MyMessageBox(const QString& text, const QString& caption, MessageKind kind);
