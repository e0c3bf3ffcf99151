#pragma once

#include "demo/fleet/fleet.h"
#include "demo/wire/answer.h"

namespace demo {

/// Fences, route lines and petrol stations, and which stations a vehicle's locks may be unsealed at. They all
/// belong to the areas of the platform's own domain.
class MapObjects
{
public:
    explicit MapObjects(const Fleet& fleet);

    Answer enclosures(const Values& query) const;
    Answer preLines(const Values& query) const;
    Answer stations(const Values& query) const;
    Answer stationTime() const;
    /// The station that was closed opens, or the other way round.
    void changeStations() { ++stationChanges; }
    Answer assignment(const Values& query) const;
    Answer assign(const Values& document);

private:
    Answer specialities(const Values& query, const std::vector<QByteArray>& shapes) const;

    const Fleet& fleet;
    std::vector<QByteArray> enclosureShapes; ///< of the areas in turn
    std::vector<QByteArray> preLineShapes;
    int stationChanges = 0;
    QHash<QString, std::pair<QString, QStringList>> assignments; ///< by vehicle: mode and stations
};

} // namespace demo
