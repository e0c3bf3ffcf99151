/*
 * Picks colours from a fixed list or at random from ranges of hue, saturation and value, as the
 * constructor decides. A random band ignores the index or fraction asked for, so equal requests
 * may differ. An empty list gives 0, which is fully transparent.
 */
#include "mapengine/render/color_band.h"

#include <cmath>
#include <cstdlib>

CColorBand::CColorBand(Range hue, Range saturation, Range value)
    : random(true), hue(hue), saturation(saturation), value(value)
{
}

CColorBand::CColorBand(std::vector<QRgb> colors) : random(false), colors(std::move(colors)) {}

QRgb CColorBand::getColor(int index) const
{
    if (random)
        return getRandom();
    // Indexes past the end start over: 7 in a list of five gives entry 2. The unsigned conversion
    // keeps negative ones in range.
    return colors.empty() ? 0 : colors[unsigned(index) % colors.size()];
}

QRgb CColorBand::getColor(double fraction) const
{
    if (random)
        return getRandom();
    // The negated test also catches a fraction that is not a number.
    if (colors.empty() || !(fraction >= 0))
        return 0;
    // Rounds down, so the last colour needs a fraction of 1: with five colours, 0.99 gives entry
    // 3.
    return colors[size_t(std::min(fraction, 1.0) * double(colors.size() - 1))];
}

QRgb CColorBand::getRandom() const
{
    const auto within = [](const Range& range) {
        // Whole steps only, without the upper end: 10 to 13 gives 10, 11 or 12.
        const int steps = int(range.max - range.min);
        return range.min + float(steps > 0 ? std::rand() % steps : 0);
    };
    const float h = within(hue);
    const float s = within(saturation);
    const float v = within(value);
    return ColorFromHSV(h, s / 100, v / 100);
}

QRgb ColorFromHSV(float hue, float saturation, float value)
{
    const float v = value * 255;
    if (saturation == 0)
        return qRgb(int(v), int(v), int(v));
    const int sector = int(hue / 60);
    const float fraction = hue / 60 - float(sector);
    const int top = int(v);
    const int low = int(v * (1 - saturation));
    const int falling = int(v * (1 - saturation * fraction));
    const int rising = int(v * (1 - saturation * (1 - fraction)));
    switch (sector) {
    case 0:
        return qRgb(top, rising, low);
    case 1:
        return qRgb(falling, top, low);
    case 2:
        return qRgb(low, top, rising);
    case 3:
        return qRgb(low, falling, top);
    case 4:
        return qRgb(rising, low, top);
    default:
        return qRgb(top, low, falling);
    }
}

QRgb ColorFromCMYK(int c, int m, int y, int k)
{
    const auto channel = [k](int ink) {
        // Ink covers what black leaves: k = 51 and ink = 51 give 0.36 covered, hence 163.
        const double black = k / 255.0;
        return int(std::lround((1 - (black + (1 - black) * ink / 255)) * 255));
    };
    return qRgb(channel(c), channel(m), channel(y));
}
