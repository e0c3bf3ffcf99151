#pragma once

#include "program/controls/cu_dialog.h"

class CDunmarrowApp;
class CPngButton;
class CPresetDlg;
class CPtzDlg;
class CVideoSetDlg;
class QStackedWidget;
struct VideoRequest;

/// What can be done with the camera of the selected live window: steering, presets and colours, one at a
/// time.
class CameraPane : public CCuDialog
{
    Q_OBJECT

public:
    explicit CameraPane(CDunmarrowApp& app);

    /// With an empty GUID when the window shows none.
    void ShowCamera(const VideoRequest& channel);

    void ReloadTexts() override;
    void ResetContent() override;

private:
    void choose(int page);

    CPtzDlg* pad;
    CPresetDlg* presets;
    CVideoSetDlg* colours;
    QStackedWidget* pages;
    std::vector<std::pair<CPngButton*, quint32>> tabs; ///< with the numbers of their texts
};
