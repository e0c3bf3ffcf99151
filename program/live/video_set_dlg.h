#pragma once

#include <array>
#include <map>

#include "netclient/devcontrol/colours.h"
#include "program/controls/cu_dialog.h"
#include "program/state/device_question.h"
#include "program/state/dunmarrow_app.h"

class QLabel;
class QPushButton;
class QSlider;

/// The colours of a camera's picture. They are read when the panel is seen, grey until they are there, and
/// written whenever the operator lets go of a slider. When reading fails, the panel says so.
class CVideoSetDlg : public CCuDialog
{
    Q_OBJECT

public:
    explicit CVideoSetDlg(CDunmarrowApp& app);

    void ShowCamera(const VideoRequest& channel);

    void ReloadTexts() override;
    void ResetContent() override { writers.clear(); }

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
    void send(const VideoRequest& to, const VxPlat_SoleColorSet_t& colours);
    void onWritten(const VideoRequest& to, const OrderResult& order);
    void showValues(const VxPlat_SoleColorSet_t& colours);
    enum class State
    {
        Empty,
        Ready, ///< the sliders show the camera's values
        Failed
    };
    void enter(State next);
    void labelButton();

    CDunmarrowApp& app;
    VideoRequest camera;
    std::array<Row, 4> rows;
    QLabel* failure;
    QPushButton* button; ///< restores the defaults; after a failure, reads again
    State state = State::Empty;

    DeviceQuestion reading;
    /// For each camera that is told something now, what it is to be told after that.
    std::map<DeviceId, std::optional<VxPlat_SoleColorSet_t>> writers;
};
