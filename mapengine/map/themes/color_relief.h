#pragma once

#include <cmath>
#include <map>
#include <optional>
#include <vector>

#include <QRgb>
#include <QStringList>

#include "mapengine/map/export.h"

/// A colour between two others; part 0 is the first one, 1 the second.
QRgb BlendColors(QRgb from, QRgb to, double part);

/// Colours by height.
class MAP_EXPORT CColorRelief
{
public:
    /// Percentages in colour files are parts of the range from low to high.
    explicit CColorRelief(double low = 0, double high = 100, double noData = -9999)
        : low(low), high(high), noData(noData)
    {
    }

    /// By height, ascending. Of two colours for one height the first one stays.
    const std::map<double, QRgb>& GetColorSets() const { return stops; }
    /// What is no number has no colour.
    void AddElement(double height, QRgb color)
    {
        if (std::isfinite(height))
            stops.emplace(height, color);
    }
    void Clear() { stops.clear(); }

    /// Replaces the colours by those of a text file. False when it can't be opened, and all stays; also when
    /// it has another colour model than RGB: then only what stands before that counts.
    bool LoadFromColorFile(const QString& path);
    /// Colours run from stop to stop; none at the highest stop and above.
    std::optional<QRgb> GetRGBA(double height) const;

private:
    void addLine(const QStringList& tokens);
    void add(std::optional<double> height, std::optional<QRgb> color);

    double low;
    double high;
    double noData;
    std::map<double, QRgb> stops;
};
