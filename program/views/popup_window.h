#pragma once

#include "program/controls/cu_dialog.h"

/// Shows a window in front, centred over its parent when it was not open yet.
void showCentred(QWidget& window);

/// A window beside the main one. One of them is open at a time.
class PopupWindow : public CCuDialog
{
    Q_OBJECT

public:
    using CCuDialog::CCuDialog;

    /// Closes the others, as far as they agree, and shows this one in front, centred over its parent when it
    /// was not open yet.
    void present();
    /// Shows this one beside the others and leaves the keyboard where it is: nobody asked for it.
    void appear();
    /// Closes all others, as far as they agree. Whether all did.
    static bool closeAllExcept(const PopupWindow* kept);
};
