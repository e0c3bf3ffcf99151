#pragma once

#include "program/controls/cu_dialog.h"

/// A page of a window for settings. The window decides when these are called; all of them may come twice.
class SettingsPage : public CCuDialog
{
    Q_OBJECT

public:
    SettingsPage() : CCuDialog(nullptr, Place::Page) {}

    /// The page is opened for the first time since its window was: shows what is stored.
    virtual void load() {}
    /// Stores what the page shows. False, and the page has told why, when that failed.
    virtual bool save() { return true; }
    /// Drops what is not saved and what was found, without a question: the window closes or the user signs
    /// out.
    virtual void discard() {}
    /// Whether the window may close; asks about changes that are not saved.
    virtual bool mayClose() { return true; }
};
