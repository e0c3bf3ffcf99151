#pragma once

#include <QTimer>

#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"

class QLabel;

/// Tells for a moment that the platform's petrol stations changed, then has them loaded again.
class CDlgServerTip : public CCuDialog
{
    Q_OBJECT

public:
    CDlgServerTip(CDunmarrowApp& app, QWidget* parent);

    void ShowTip();

    void ReloadTexts() override;
    void ResetContent() override;

private:
    QLabel* message;
    QTimer reading; ///< while the operator reads it
};
