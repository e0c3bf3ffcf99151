#pragma once

#include "program/controls/cu_dialog.h"

class CPngButton;

/// The bar between a page's left pane and the rest. Its button hides the pane, or brings it back.
class CDlgLeftSplliter : public CCuDialog
{
    Q_OBJECT

public:
    explicit CDlgLeftSplliter(QWidget* pane);

    /// Pane and bar are hidden while the page fills the screen.
    void SetFullView(bool full);

private:
    void showPane(bool show);

    QWidget* const pane;
    CPngButton* const button;
    bool isPaneShown = true;
};
