#pragma once

#include "program/controls/cu_dialog.h"

class CPngButton;
class QLabel;

/// The row of buttons across the top of the main window.
class CToolBarDlg : public CCuDialog
{
    Q_OBJECT

public:
    enum Command : int
    {
        LivePage = 1008,
        Playback = 1009,
        Settings = 1010,
        About = 1011,
        Logout = 1012,
        LockControl = 1013,
        FuelTheft = 1014
    };

    CToolBarDlg();

    CPngButton* button(Command command) const { return buttons.at(command); }

    /// How many vehicles wait in "Lock control".
    void SetWaitingVehicles(int count);

    void ReloadTexts() override;

signals:
    void pressed(Command command);

private:
    std::map<Command, CPngButton*> buttons;
    QLabel* waiting; ///< number of vehicles, on the button for them
};
