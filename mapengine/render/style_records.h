#pragma once

#include <cstdint>

#include <QString>

/// How a feature's lines, areas and points are drawn. Type ids belong to the symbol library; colours are
/// ARGB.
struct SYMBOL_STYLE
{
    int LineStyle = 1;
    int FillStyle = 1;
    int PointStyle = 1;
    int LabelStyle = 1; ///< -1: the feature has no label style of its own
    int PointWidth = 4; ///< pixels, as PointHeight
    int PointHeight = 4;
    float PointDir = 0;
    float LineWidth = 1;
    uint32_t FrontColor = 0xff000000; ///< lines and points
    uint32_t BackColor = 0xffffffff;  ///< fills and the ground of points
    uint32_t BoundColor = 0xffffffff;
    float BoundWidth = 1;

    bool operator==(const SYMBOL_STYLE&) const = default;
};

/// How a feature's name is written and placed.
struct LABEL_INFO
{
    QString FontName = QStringLiteral("Arial");
    uint8_t FontSize = 9; ///< points
    uint32_t FontFrontColor = 0xff000000;
    uint32_t FontBackColor = 0xffffffff;
    bool FontNorth = false;       ///< scattered characters along a line stay upright
    int FontOffset = 0;           ///< pixels between anchor and text
    float FontInterval = 0;       ///< millimetres between characters
    bool FontAline = false;       ///< the text follows the line
    bool LabelDup = true;         ///< the same text may stand twice
    bool LabelAutoAdjust = false; ///< other places are tried
    uint8_t LabelLineWords = 0;   ///< characters after which a text goes on in a second line
    uint8_t LabelPos = 2;         ///< side of the anchor
    int16_t FontWeight = 400;
    int16_t FontAngle = 0;
    bool LabelVertical = false;
    bool LabelScatter = false;   ///< each character of a line label is placed by itself
    bool LabelOverlap = false;   ///< placed without a collision test
    float LabelRepeat = 100;     ///< millimetres between repetitions along a line
    bool LabelSeparator = false; ///< a line between the two rows of a label

    bool operator==(const LABEL_INFO&) const = default;
};
