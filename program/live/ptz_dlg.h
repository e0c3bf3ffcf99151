#pragma once

#include "program/controls/cu_dialog.h"

class CPngButton;
class QLabel;

/// The pad for steering the camera of the selected live window. So far it only keeps its place.
class CPtzDlg : public CCuDialog
{
    Q_OBJECT

public:
    CPtzDlg();

    void ReloadTexts() override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    std::vector<CPngButton*> buttons; ///< in the order of their texts
    std::vector<QLabel*> names;       ///< zoom, focus, iris, speed
};
