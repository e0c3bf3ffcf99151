#pragma once

#include "netclient/devcontrol/parameter_values.h"

/// What a vehicle's terminal watches over.
struct CarFunSet
{
    QString CarNumber;
    int Pulse = 0; ///< of the speed sensor
    quint8 RecordCarNumber = 0;
    quint8 PreviewCarNumber = 0;
    quint8 RecordGps = 0;
    quint8 DelayTime = 0; ///< 0 to 12
    quint8 SpeedSource = 0;
    double MaxSpeed = 0;    ///< km/h
    int MaxSpeedSecond = 0; ///< above the limit before it is an alarm
    QString MaxSpeedPromptContent;
    int ScramAcceleration = 0;
    int TireMinute = 0; ///< at the wheel without a rest before it is an alarm
    int TireRestMinute = 0;
    int TireAlarmFrequencyMinute = 0;
    int OverParkTimeMinute = 0;
    int GpsUpdataTime = 0;       ///< seconds
    int LockStateUpdatetime = 0; ///< seconds
    /// Four spans of a day in which it parks.
    std::array<quint8, 4> ParkPeriod_StartHour{};
    std::array<quint8, 4> ParkPeriod_StartMin{};
    std::array<quint8, 4> ParkPeriod_EndHour{};
    std::array<quint8, 4> ParkPeriod_EndMin{};
    int RecordLockState = 0;

    bool operator==(const CarFunSet&) const = default;
    static auto parts(auto& r)
    {
        const auto parking = [&r](size_t i) {
            return together(std::tie(r.ParkPeriod_StartHour[i], r.ParkPeriod_StartMin[i]),
                            std::tie(r.ParkPeriod_EndHour[i], r.ParkPeriod_EndMin[i]));
        };
        return std::tuple_cat(apart(r.CarNumber, r.Pulse, r.RecordCarNumber, r.PreviewCarNumber, r.RecordGps,
                                    r.DelayTime, r.SpeedSource, r.MaxSpeed, r.MaxSpeedSecond,
                                    r.MaxSpeedPromptContent, r.ScramAcceleration, r.TireMinute,
                                    r.TireRestMinute, r.TireAlarmFrequencyMinute, r.OverParkTimeMinute,
                                    r.GpsUpdataTime, r.LockStateUpdatetime, r.RecordLockState),
                              parking(0), parking(1), parking(2), parking(3));
    }
};
KESTRILO_EXPORT Answer<CarFunSet> GetCarParam(LibInstance& instance, const VideoRequest& device);
KESTRILO_EXPORT KestriloResult SetCarParam(LibInstance& instance, const VideoRequest& device,
                                           const CarFunSet& param);
