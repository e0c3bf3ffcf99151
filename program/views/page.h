#pragma once

#include "program/controls/cu_dialog.h"

/// A page of the main window. It fills the window below the tool bar, which shows one page at a time. Pages
/// are made once and live as long as the window.
class CPage : public CCuDialog
{
    Q_OBJECT

public:
    /// Numbers by which the main window knows its pages.
    enum Number : int
    {
        Live = 311,
        RecordPlayback = 312,
        PicturePlayback = 401
    };

    CPage() : CCuDialog(nullptr, Place::Page) {}

    /// Whether video runs that ends when the operator goes to another page; what is being recorded goes on.
    virtual bool HasOpenVideo() const { return false; }
    virtual void StopAllVideo() {}
    /// The operator signs out or ends the program: everything that the page does ends too.
    virtual void ClosePage() { StopAllVideo(); }
    /// The page covers the whole screen, or is back in the main window.
    virtual void SetFullView(bool /*full*/) {}

signals:
    /// Asks the main window to cover the whole screen with the page, or to take it back.
    void toggleFullScreen();
};
