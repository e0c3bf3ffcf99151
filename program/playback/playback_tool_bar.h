#pragma once

#include <array>

#include "program/controls/cu_dialog.h"
#include "program/state/record_group.h"

class CPngButton;
class QLabel;
class QSlider;

/// The bar below the playback windows. It tells what the operator wants of all windows together, or of the
/// one that is selected.
class CToolbarPlayBack : public CCuDialog
{
    Q_OBJECT

public:
    CToolbarPlayBack();

    /// Without a camera in the selected window there is nothing to keep of it.
    void EnableButtons(RecordGroup::State state, bool hasCamera = true);
    /// The buttons for what a track has besides.
    void ShowTrackButtons(bool show, bool hasAddresses = true);

    void SetPlayMode(VxPlayMode mode);
    void SetSound(bool on);
    /// Whether the user may hear the selected window.
    void ShowSoundControls(bool show);
    /// The selected window is writing a clip.
    void SetClipping(bool on);
    /// Whether the lower pane has a place of its own.
    void SetCollapsed(bool collapsed);

    void ReloadTexts() override;

    enum Command
    {
        Play,
        Pause,
        Stop,
        Clip,
        Snapshot,
        Download,
        FullScreen,
        Addresses, ///< of the track's positions
        Export,    ///< of the track's positions
        Colours,   ///< of the track
        Sound,
        Collapse,
        Commands
    };
    CPngButton* button(Command command) const { return buttons[command]; }

signals:
    void pressed(CToolbarPlayBack::Command command);
    void modeChosen(VxPlayMode mode);

private:
    void showSpeed();

    std::array<CPngButton*, Commands> buttons{};
    QSlider* speed;
    QLabel* speedText;
    QSlider* volume;
    bool isSoundOn = false;
    bool isCollapsed = false;
};
