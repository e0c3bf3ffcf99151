#pragma once

#include <array>

#include "netclient/devcontrol/colours.h"
#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"

class QLabel;
class QPushButton;
class QSlider;

/// The colours of a camera's picture. They are read when the panel is seen, grey until they are there, and
/// written whenever the operator lets go of a slider.
class CVideoSetDlg : public CCuDialog
{
    Q_OBJECT

public:
    explicit CVideoSetDlg(CDunmarrowApp& app);

    void ShowCamera(const VideoRequest& channel);

    void ReloadTexts() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    struct Row
    {
        quint8 VxPlat_SoleColorSet_t::*value;
        quint32 tip;
        QLabel* icon;
        QSlider* slider;
    };
    void read();
    void write();
    void writeNext();
    void showValues(const VxPlat_SoleColorSet_t& colours);
    void setReady(bool ready);

    CDunmarrowApp& app;
    VideoRequest camera;
    std::array<Row, 4> rows;
    QPushButton* defaults;
    bool isReady = false; ///< the sliders show the camera's values

    struct Change
    {
        VideoRequest camera;
        VxPlat_SoleColorSet_t colours;
    };
    BackgroundRequest reading;
    BackgroundRequest writing;
    std::optional<Change> waiting; ///< for the one before it
};
