#pragma once

#include <array>
#include <deque>
#include <functional>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include <QObject>

#include "program/state/device_list.h"
#include "program/state/remark.h"
#include "program/state/sys_config.h"
#include "support/base/background.h"
#include "support/records/car_pin.h"

/// Longitude and latitude, "E113.94153060  N22.53328230"; without the letters when the position is not valid.
QString positionText(const PuGpsInfo_t& position);

/// Where every vehicle is. Positions wait here until they are shown, each in its turn; addresses and remarks
/// are fetched meanwhile. Lives on the GUI thread.
class FleetState : public QObject
{
    Q_OBJECT

public:
    /// Slow questions, asked in the background, several at once.
    struct Sources
    {
        /// Address of a place in signed degrees; empty when it is not known.
        std::function<QString(double lng, double lat)> address;
        /// The platform's remark; nothing when it does not answer.
        std::function<std::optional<QString>(const VideoRequest& vehicle)> remark;
    };
    FleetState(const CManageList& devices, const SysConfig& settings, Sources sources);

    /// Words by which a remark names driver, telephone and plate.
    void setRemarkKeys(RemarkKeys keys) { remarkKeys = std::move(keys); }

    /// A position that the platform pushed.
    void add(const PuGpsInfo_t& position);
    /// A last known position that the program asked for; counts only until the vehicle itself sends one.
    void QueueGpsJob(const PuGpsInfo_t& position);
    /// Asks again for the addresses that are not known: the service answers now, or is another one.
    void FindAddresses();

    size_t waiting() const { return jobs.size(); }
    /// The vehicle whose turn it is; empty when nothing waits.
    DeviceId nextVehicle() const { return jobs.empty() ? DeviceId() : jobs.front().position.PUID.device(); }
    /// Shows the oldest waiting position; false when there is none, or when it concerns no known vehicle or
    /// is out of date.
    bool showNext();

    /// What was last shown of a vehicle.
    std::optional<GIS_CAR_PIN> GetCachedAddress(const DeviceId& vehicle) const;

    /// The vehicle went off line: its waiting positions are out of date.
    void PurgeVehicleGps(const DeviceId& vehicle);
    /// Forgets everything.
    void ResetGpsData();

signals:
    /// Something waits to be shown, and nothing did before.
    void positionsWaiting();
    /// A vehicle's position, or its address, is new. Live ones were pushed by the platform.
    void positionShown(const GIS_CAR_PIN& vehicle, bool live);

private:
    enum class Source
    {
        Pushed,
        Asked,
        Known ///< the vehicle itself, whose address or remark has come
    };
    struct Job
    {
        quint64 number;
        PuGpsInfo_t position;
        Source source;
    };
    struct Vehicle
    {
        GIS_CAR_PIN pin;
        bool live = false;
        bool hasNews = false; ///< an address or remark that was not shown yet
        bool remarkAsked = false;
    };
    /// Vehicles about which something is still to be asked, each once.
    struct Questions
    {
        std::deque<DeviceId> order;
        std::unordered_set<DeviceId> asked;

        void add(const DeviceId& vehicle);
        DeviceId take();
    };

    void queue(const PuGpsInfo_t& position, Source source);
    Vehicle* findOrAdd(const DeviceId& id);
    bool takePosition(const Job& job);
    void tellNews(Vehicle& vehicle);
    void fetchAddresses();
    void fetchRemarks();

    const CManageList& devices;
    const SysConfig& settings;
    const Sources sources;
    RemarkKeys remarkKeys;

    std::deque<Job> jobs;
    quint64 nextNumber = 0;
    std::unordered_map<DeviceId, quint64> purged; ///< live positions before this number are out of date
    std::unordered_map<DeviceId, Vehicle> vehicles;

    Questions addresses;
    Questions remarks;
    std::array<BackgroundRequest, 4> addressRequests;
    BackgroundRequest remarkRequest;
};
