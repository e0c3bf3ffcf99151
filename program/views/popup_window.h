#pragma once

#include "program/controls/cu_dialog.h"

/// Shows a window in front, centred over its parent when it was not open yet.
void showCentred(QWidget& window);

/// Shows a window that nobody asked for: in front of the page to which it belongs, but behind what the
/// operator has open besides.
void showUnasked(QWidget& window);

/// A window beside the main one. One of them is open at a time.
class PopupWindow : public CCuDialog
{
    Q_OBJECT

public:
    using CCuDialog::CCuDialog;

    /// Closes the others and shows this one in front, centred over its parent when it was not open yet. Stays
    /// closed when another one does not agree.
    void present();
    /// Shows this one beside the others and leaves the keyboard where it is: nobody asked for it.
    void appear();
    /// False when one does not agree: it has changes, and the operator goes back to it.
    static bool closeAllExcept(const PopupWindow* kept);
};
