#pragma once

#include "mapengine/map/core/feild_list.h"

/// A value as a field holds it. Throws a StoreError when it is none of that type.
QVariant FitValue(const QVariant& value, const CFeildDef& field);
/// The shortest number that is this one, 0.3 rather than 0.30000001192.
double ToDouble(float number);
/// "2026-03-01 08:00:00" of a time as databases write it, with fractions of a second left out.
QString TimeText(const QString& text);
