#pragma once

#include <QByteArray>

namespace demo {

/// The sound that goes with picture n of a vehicle: an engine and the tick of an indicator, 320 samples of
/// G.711 A-law.
QByteArray engineSound(int vehicle, int picture);

} // namespace demo
