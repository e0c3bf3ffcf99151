#pragma once

#include <array>

#include "program/live/live_grid.h"

class CPngButton;
class CSplitDlg;
class QHBoxLayout;
class QSlider;

/// The bar below the live windows, and below others that the live page shows in their place.
class CToolbarPreview : public CCuDialog
{
    Q_OBJECT

public:
    CToolbarPreview(CDunmarrowApp& app, CMngPreview& grid);

    /// Further windows that it can serve.
    void addGrid(WindowGrid& windows);
    /// Those that are shown now; null when none are. Some have one layout only.
    void Serve(WindowGrid* windows, bool isSplit = true);

    void ReloadTexts() override;

signals:
    void toggleFullScreen();

private:
    enum Button
    {
        Split,
        Buffer,
        Titles,
        ActualSize,
        PreviousPage,
        FollowingPage,
        FullScreen,
        ScreenPtz,
        Sound,
        Collapse,
        Buttons
    };
    QWidget* addSeparator(QHBoxLayout* layout);
    void toggle(bool SysConfig::*setting);
    void toggleSound();
    void showBufferMenu();
    void updateButtons();

    CDunmarrowApp& app;
    CMngPreview& grid;
    std::array<CPngButton*, Buttons> buttons{};
    QSlider* volume;
    CSplitDlg* splitChooser;
    std::vector<std::pair<QWidget*, Button>> separators; ///< with the buttons that they stand before
    WindowGrid* shown; ///< null when none is
    bool canSplit = true;
};
