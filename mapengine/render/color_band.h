#pragma once

#include <cstdint>
#include <vector>

#include <QRgb>

#include "mapengine/render/export.h"

/// Colours for thematic maps: a list, or random ones within limits of hue, saturation and value.
class RENDER_EXPORT CColorBand
{
public:
    /// Hue in degrees, the others in percent.
    struct Range
    {
        float min;
        float max;
    };

    /// Random colours.
    explicit CColorBand(Range hue = {0, 360}, Range saturation = {0, 100}, Range value = {0, 100});
    /// The colours of a list.
    explicit CColorBand(std::vector<QRgb> colors);

    int getColorCount() const { return int(colors.size()); }
    /// Counts round and round; 0 for an empty list.
    QRgb getColor(int index) const;
    /// From 0, the first colour, to 1, the last one; 0 below that or for an empty list.
    QRgb getColor(double fraction) const;

private:
    QRgb getRandom() const;

    bool random;
    Range hue{0, 360};
    Range saturation{0, 100};
    Range value{0, 100};
    std::vector<QRgb> colors;
};

/// Hue in degrees, saturation and value from 0 to 1.
RENDER_EXPORT QRgb ColorFromHSV(float hue, float saturation, float value);
/// Printing colours, each from 0 to 255.
RENDER_EXPORT QRgb ColorFromCMYK(int c, int m, int y, int k);
