#pragma once

#include <functional>

#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"

class CPngButton;
class QComboBox;
class QGridLayout;
class QLabel;

/// Presets, cruises and auxiliary outputs of a camera that can be moved.
class CPresetDlg : public CCuDialog
{
    Q_OBJECT

public:
    /// All commands have the speed that is set on the pad.
    CPresetDlg(CDunmarrowApp& app, std::function<int()> speed);

    void ShowCamera(const VideoRequest& channel);

    void ReloadTexts() override;

private:
    struct Command
    {
        const char* image;
        quint32 tip;
        const char* operation;
        const char* cmd;
    };
    void addRow(quint32 name, int numbers, const char* format, const std::vector<Command>& commands);

    CDunmarrowApp& app;
    const std::function<int()> speed;
    VideoRequest camera;
    QGridLayout* grid;
    std::vector<std::pair<QLabel*, quint32>> names;       ///< with the numbers of their texts
    std::vector<std::pair<CPngButton*, quint32>> buttons; ///< the same
};
