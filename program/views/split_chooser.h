#pragma once

#include <map>

#include "program/controls/cu_dialog.h"

class CPngButton;

/// Offers the arrangements of windows as small pictures, until one is chosen or the operator turns elsewhere.
class CSplitDlg : public CCuDialog
{
    Q_OBJECT

public:
    explicit CSplitDlg(QWidget* parent);

    /// Below a button, or above it when there is no room on the screen. Marks the arrangement that is now
    /// shown.
    void showAt(const QWidget* button, std::pair<int, int> present);

    void ReloadTexts() override;

signals:
    /// As CalcSplitLayout has them.
    void chosen(int count, int variant);

private:
    std::map<std::pair<int, int>, CPngButton*> buttons; ///< by count and variant
};
