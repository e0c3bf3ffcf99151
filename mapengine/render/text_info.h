#pragma once

#include <QString>

/// Where the point given lies on the thing drawn. The bottom of a text is its baseline.
enum Align_Type
{
    AlignCenter = 0,
    AlignLeft = 1, ///< middle of the left side
    AlignRight = 2,
    AlignTop = 3,
    AlignBottom = 4,
    AlignTopLeft = 5,
    AlignTopRight = 6,
    AlignBottomLeft = 7, ///< for a text: the start of its baseline
    AlignBottomRight = 8
};

/// How one line of text is laid out.
struct TextInfo_st
{
    float angle = 0;       ///< degrees, clockwise on the screen, about the point given
    int spacing = 0;       ///< more pixels between characters
    bool vertical = false; ///< characters stand below each other
    Align_Type align = AlignBottomLeft;
    int slant = 0;    ///< degrees by which the characters lean
    float xscale = 1; ///< of the characters' width
};

/// A font by its name; each character that it lacks comes from a Chinese one.
struct LogFont
{
    QString faceName = QStringLiteral("Arial");
    int height = 16;  ///< pixels
    int weight = 400; ///< 700 is bold
    int slant = 0;    ///< degrees, used by labels
};
