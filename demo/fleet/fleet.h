#pragma once

#include <array>
#include <vector>

#include <QDateTime>
#include <QHash>
#include <QString>

#include "demo/export.h"

namespace demo {

struct Domain
{
    QString id;
    QString name;
    int type = 0; ///< 0 the platform's own, 1 behind a gateway, 2 another platform
};

struct Area
{
    QString id;
    QString name;
    int domain = 0;
};

struct Channel
{
    QString GUID;
    QString name;
    int GUType = 1;
    bool HasDome = false;

    bool isVideo() const { return GUType == 1 || GUType == 6; }
    /// Among those of its kind, from 1; that of a second stream is its camera's.
    int number() const { return GUID.right(2).toInt(); }
};

/// What never changes about a device.
struct DEMO_EXPORT Device
{
    QString PUID;
    QString name; ///< a vehicle's plate
    int area = 0;
    bool isVehicle = true;
    bool hasLocks = false;
    QString driver;
    QString phone;
    std::vector<Channel> channels; ///< cameras first

    QString channel(const char* end) const { return PUID + QLatin1String(end); }
    /// First stream of a camera by its number.
    QString camera(int number) const
    {
        return PUID + QString::number(number).rightJustified(3, QLatin1Char('0'));
    }
    /// Number of the driver's card, and of that for the locks.
    QString card() const { return QLatin1String("77") + PUID.right(8); }
};

struct DeviceState
{
    bool onLine = true;
    bool loggedOut = false; ///< by an operator, until one calls it back
    double lng = 0; ///< signed degrees
    double lat = 0;
    double speed = 0;   ///< km/h
    double heading = 0; ///< degrees clockwise from north
    double mileage = 0; ///< metres
    bool engine = false;
    std::array<bool, 12> sealed{};
    std::array<bool, 12> open{};
    QString message; ///< that the driver was sent last
};

/// The devices of the platform and how they are now.
class Fleet
{
public:
    /// At least one vehicle. All of them have electronic locks, or those of one area.
    Fleet(int vehicles, quint32 seed, bool tankers);

    const std::vector<Domain>& domains() const { return allDomains; } ///< the platform's own first
    const std::vector<Area>& areas() const { return allAreas; }
    const std::vector<Device>& devices() const { return allDevices; } ///< vehicles first
    DeviceState& state(int device) { return states[size_t(device)]; }
    const DeviceState& state(int device) const { return states[size_t(device)]; }
    int vehicleCount() const { return vehicles; }

    /// Index of a device by its own id or that of one of its channels; -1 when there is none.
    int find(const QString& id) const { return byId.value(id.first(qMin<qsizetype>(id.size(), 28)), -1); }
    const Channel* findChannel(const QString& GUID) const;
    const Domain& domainOf(const Device& device) const;

    /// The GPSInfo element with a device's position, as of now or of a time in milliseconds since 1970.
    QByteArray gpsInfo(int device, qint64 time = QDateTime::currentMSecsSinceEpoch()) const;
    /// The state of a vehicle's locks as the controller sends it, in hexadecimal.
    QByteArray lockState(int device) const { return lockState(device, state(device)); }
    QByteArray lockState(int device, const DeviceState& now) const;

private:
    void addVehicle(int index, quint32 seed, bool isTanker);
    void addDepot();

    int vehicles;
    std::vector<Domain> allDomains;
    std::vector<Area> allAreas;
    std::vector<Device> allDevices;
    std::vector<DeviceState> states;
    QHash<QString, int> byId;
};

} // namespace demo
