#pragma once

#include "program/controls/unsaved_changes.h"

/// Show a message over the active window until it is answered. The program shows them with showMessage
/// (seam.h) and askBeforeLeaving, so that a test can answer in their place.
bool MyMessageBox(const QString& text, const QString& caption, MessageKind kind);
Leaving askAboutChanges(const QString& question, const QString& keep, const QString& drop);
