#pragma once

#include <array>

#include "program/live/live_grid.h"

class CPngButton;
class CSplitDlg;
class QHBoxLayout;
class QSlider;

/// The bar below the live windows. Some of its commands also concern other windows that the live page shows
/// in their place; it tells of them.
class CToolbarPreview : public CCuDialog
{
    Q_OBJECT

public:
    CToolbarPreview(CDunmarrowApp& app, CMngPreview& grid);

    /// Which buttons the page needs: those of live video, and those of any kind of windows.
    void ShowButtons(bool live, bool windows);

    void ReloadTexts() override;

signals:
    /// An arrangement of windows, as CalcSplitLayout has them, for the kind of windows that is shown.
    void splitChosen(int count, int variant);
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
    void addSeparator(QHBoxLayout* layout);
    void toggle(bool SysConfig::*setting);
    void toggleSound();
    void showBufferMenu();
    void updateButtons();

    CDunmarrowApp& app;
    CMngPreview& grid;
    std::array<CPngButton*, Buttons> buttons{};
    QSlider* volume;
    CSplitDlg* splitChooser;
    std::vector<QWidget*> separators;
    bool isLive = true;
    bool hasWindows = true;
};
