#pragma once

#include "program/live/live_grid.h"
#include "program/live/split_chooser.h"

class CPngButton;
class QSlider;

/// The bar below the live windows.
class CToolbarPreview : public CCuDialog
{
    Q_OBJECT

public:
    CToolbarPreview(CDunmarrowApp& app, CMngPreview& grid);

    /// Which buttons the page needs: those of live windows, and those of any kind of windows.
    void ShowButtons(bool live, bool windows);

    void ReloadTexts() override;

signals:
    /// To be passed to the windows that the page shows.
    void splitChosen(int count, int variant);
    /// The settings ShowCaption or RealSize are new; the live windows know already.
    void settingsChanged();
    void toggleFullScreen();
    /// The pane below the windows is to be shown or reduced to its tabs.
    void expandBottom(bool expanded);
};
