#pragma once

#include "mappage/tamsel.h"

/// The colours of tracks by speed, which stand among the settings but are read and written on their own.
GIS_TRACK_SEGMENT ReadTrackColors();
bool WriteTrackColors(const GIS_TRACK_SEGMENT& colors, QString* error = nullptr);
