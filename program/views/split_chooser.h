#pragma once

#include "program/controls/cu_dialog.h"

/// Offers the arrangements of windows as small pictures, until one is chosen or the operator turns elsewhere.
class CSplitDlg : public CCuDialog
{
    Q_OBJECT

public:
    explicit CSplitDlg(QWidget* parent);

    /// Below a button, or above it when there is no room on the screen.
    void showAt(const QWidget* button);

signals:
    /// As CalcSplitLayout has them.
    void chosen(int count, int variant);
};
