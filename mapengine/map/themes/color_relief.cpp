#include "mapengine/map/themes/color_relief.h"

#include <algorithm>
#include <cmath>

QRgb BlendColors(QRgb from, QRgb to, double part)
{
    const auto channel = [part](int first, int second) {
        return int(std::clamp(first + part * (second - first) + 0.45, 0.0, 255.0));
    };
    return qRgba(channel(qRed(from), qRed(to)), channel(qGreen(from), qGreen(to)),
                 channel(qBlue(from), qBlue(to)), channel(qAlpha(from), qAlpha(to)));
}

std::optional<QRgb> CColorRelief::GetRGBA(double height) const
{
    const auto upper = stops.upper_bound(height);
    if (upper == stops.end())
        return {};
    if (upper == stops.begin())
        return upper->second;
    const auto lower = std::prev(upper);
    return BlendColors(lower->second, upper->second, (height - lower->first) / (upper->first - lower->first));
}
