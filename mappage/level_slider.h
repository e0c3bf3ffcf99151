#pragma once

/// The slider of the control strip: which level each height on it stands for. Heights are pixels of the
/// strip, counted from its top; the least level is at the bottom.
struct LevelSlider
{
    static constexpr int top = 71; ///< below the plus button
    static constexpr int bottom = 188;
    static constexpr int thumbHeight = 14;
    static constexpr int lowestThumb = bottom - thumbHeight;

    int minLevel = 4;
    int maxLevel = 22;

    int LevelFromY(int y) const;
    /// Where the thumb's top is at a level between the two.
    int ThumbTop(int level) const;

private:
    /// The heights of a level.
    struct Band
    {
        int top;
        int bottom;
    };
    Band bandOf(int level) const;
};
