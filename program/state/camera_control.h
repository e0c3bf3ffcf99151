#pragma once

#include <functional>
#include <set>

#include <QTimer>

#include "netclient/devcontrol/ptz.h"

/// Steers cameras. What one camera is told reaches it in order, and no camera waits for another. A command
/// that cannot be sent is lost, except those that stop a camera: they are repeated until they are sent.
/// Whoever moves a camera sees that; of presets and the like it is told.
class CameraControl : public QObject
{
    Q_OBJECT

public:
    explicit CameraControl(LibInstance& library);
    ~CameraControl() override;

    /// In the order of the pad's buttons.
    enum Movement
    {
        UpLeft,
        Up,
        UpRight,
        Left,
        Scan,
        Right,
        DownLeft,
        Down,
        DownRight,
        ZoomIn,
        ZoomOut,
        CloseIris,
        OpenIris,
        FocusNear,
        FocusFar,
        Movements
    };

    /// Whether there is a camera that can be moved, whoever may do it.
    static bool isMovable(const VideoRequest& camera) { return !camera.GUID.isEmpty() && camera.Reserve1; }

    /// Moves a camera until release(). Speeds go from 0 to 100.
    void press(const VideoRequest& camera, Movement movement, int speed);
    /// Whatever is shown or selected by now: the camera that was started stops.
    void release();
    /// Whether it moves now, by press().
    bool isHeld(const DeviceId& camera) const { return held && held->channel.GUID == camera; }

    /// Starts to scan, or ends it. What else moves the camera ends it, too.
    void toggleScan(const VideoRequest& camera, int speed);
    bool isScanning(const DeviceId& camera) const { return scanning.contains(camera); }

    /// Presets, cruises and the like, as DomeControl has them. False when the camera cannot be steered.
    bool send(PtzControlRequest request);

    /// Before the user signs out: lets go of what is held, and goes on once all cameras that have to stop
    /// were told so, or after a second.
    void leave(std::function<void()> next);

signals:
    /// All that cameras were told so far has been sent.
    void allSent();
    /// The user may not steer the camera. For a movement it comes when it would have ended.
    void refused();
    /// A preset, cruise or the like could not be sent.
    void lost(const VideoRequest& camera);
    /// The operator told a camera something.
    void steered(const DeviceId& camera);
    void scanChanged();

private:
    class Sender;
    void endScan(const DeviceId& camera);
    void onAllSent();

    const std::shared_ptr<Sender> sender;
    std::optional<PtzControlRequest> held; ///< what stops the camera that moves now
    bool isRefused = false;                ///< the button is held, but nothing moves
    std::set<DeviceId> scanning;
    std::function<void()> afterStops;
    QTimer longestWait;
};
