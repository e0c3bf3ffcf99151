#include "mappage/level_slider.h"

/// All are equally high but the lowest, which reaches down to the minus button.
LevelSlider::Band LevelSlider::bandOf(int level) const
{
    const int count = maxLevel - minLevel + 1, room = lowestThumb - top;
    const int height = room / count, rest = room % count;
    const int end = bottom - thumbHeight / 2 - (rest - rest / 2) - (level - minLevel) * height;
    return {end - height, level == minLevel ? bottom : end};
}

int LevelSlider::LevelFromY(int y) const
{
    if (y > bottom)
        return minLevel;
    for (int level = minLevel; level < maxLevel; ++level) {
        if (y >= bandOf(level).top)
            return level;
    }
    return maxLevel;
}

int LevelSlider::ThumbTop(int level) const
{
    const Band band = bandOf(level);
    return band.bottom - thumbHeight / 2 - (band.bottom - band.top) / 2;
}
