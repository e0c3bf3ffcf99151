#pragma once

#include "mappage/car_pins.h"
#include "support/records/map_objects.h"
#include "support/records/track_frame.h"

/// What a pop-up says.
struct PopupText
{
    QString title;
    QString time{};
    QString rows;       ///< rich text, a table; everything from outside is escaped
    bool alarm = false; ///< it is about an alarm
    bool video = false; ///< offers the vehicle's video
};

/// Where a vehicle is and what it does. For the vehicle of a played track it offers no video.
PopupText CarPopup(const CarPin& pin, bool played, bool coordinatesOnly);
PopupText AlarmPopup(const GIS_CAR_PIN& car, const TrackAlarm& alarm,
                     const std::vector<GIS_FIXED_POINT>& stations);
PopupText FixedPointPopup(const GIS_FIXED_POINT& point);
