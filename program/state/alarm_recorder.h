#pragma once

#include <memory>
#include <vector>

#include <QObject>
#include <QTimer>

#include "program/state/device_list.h"
#include "program/state/live_video.h"
#include "program/state/operation_log.h"
#include "program/state/sys_config.h"

/// Records the cameras of devices that had an alarm, without showing them, until a minute after the last one.
/// The operation log names what could not be recorded. Lives on the GUI thread.
class AlarmRecorder : public QObject
{
    Q_OBJECT

public:
    AlarmRecorder(const CManageList& devices, const SysConfig& settings, CVideoManage& streams,
                  OperationLog& operationLog);

    /// Of the device's first four cameras those wanted, as bits. A camera that has to wait until another is
    /// done gets its minute then.
    void RequestAlarmRecord(const DeviceId& device, int channels);
    /// The user signs out: every recording ends here.
    void stop() { cameras.clear(); }

    static constexpr int MostAtOnce = 16;
    /// Cameras that are being recorded at this moment.
    int recording() const;

private:
    struct Camera
    {
        VideoRequest channel;
        std::unique_ptr<LiveVideo> video{}; ///< null while it waits
        std::chrono::milliseconds endsAt{0};
        bool hasBegun = false;
    };

    void want(const VideoRequest& channel);
    void startWaiting();
    void start(Camera& camera);
    void onBegan(const DeviceId& channel);
    void endThoseDone();
    void log(const VideoRequest& channel, quint32 text);

    const CManageList& devices;
    const SysConfig& settings;
    CVideoManage& streams;
    OperationLog& operationLog;
    std::vector<Camera> cameras; ///< in the order in which they were asked for
    QTimer clock;
};
