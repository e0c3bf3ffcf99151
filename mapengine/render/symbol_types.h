#pragma once

#include <memory>
#include <variant>
#include <vector>

#include <QString>

#include "mapengine/render/image.h"
#include "mapengine/render/pen.h"

// What the map's symbols are made of, as symbol files hold it. A colour whose alpha is 0 is not set: the
// renderer's own one is taken. Sizes called tenths are tenths of a millimetre; 0 leaves them to the renderer.

/// One function for each kind of command or part.
template <typename... Functions>
struct ForEachKind : Functions...
{
    using Functions::operator()...;
};
template <typename... Functions>
ForEachKind(Functions...) -> ForEachKind<Functions...>;

/// A small drawing made of commands. A pen starts at the drawing's origin; lengths are millimetres, x to the
/// right, y upwards.
struct CShape
{
    /// How a circle or a rectangle is drawn; rectangles have no gradients.
    enum Style : uint8_t
    {
        Outline = 0,
        Filled = 1,
        HorizontalGradient = 2,
        VerticalGradient = 3,
        RadialGradient = 4,
        FilledWithPen = 5
    };

    struct Move ///< starts a new line there
    {
        float dx, dy;
    };
    struct Line
    {
        float dx, dy;
    };
    struct Arc ///< the bulge is the tangent of a quarter of its angle
    {
        float dx, dy;
        float bulge;
    };
    struct Segment ///< an arc filled down to its chord
    {
        float dx, dy;
        float bulge;
    };
    struct Circle
    {
        float radius;
        uint8_t style;
    };
    struct Rectangle
    {
        float halfWidth, halfHeight;
        uint8_t style;
    };
    struct Picture
    {
        RImage image;
    };
    struct Character
    {
        QString faceName;
        char16_t character;
        uint8_t fontSize; ///< points
    };
    struct Arrow
    {
        float length, halfWidth, notch;
    };
    struct Placement ///< another shape, along marker lines only
    {
        uint32_t shape;
        uint8_t fontHeight; ///< tenths
        bool turned;        ///< follows the line
        float scale;
    };
    using Command =
        std::variant<Move, Line, Arc, Segment, Circle, Rectangle, Picture, Character, Arrow, Placement>;

    uint32_t id = 0;
    QString name;
    std::vector<Command> commands;
    QRectF bounds; ///< millimetres
};

struct CGeoPointType
{
    struct Square
    {
        QRgb color;
    };
    struct Shape
    {
        QRgb penColor;
        QRgb brushColor;
        float scale;
        float dx, dy;                        ///< millimetres
        float rotation;                      ///< degrees
        std::shared_ptr<const CShape> shape; ///< null ends the drawing
    };
    using Part = std::variant<Square, Shape>;

    uint32_t id = 0;
    QString name;
    uint8_t size = 0; ///< tenths
    std::vector<Part> parts;
    double enlargement = 1; ///< for a while, by CGeoRender::UpdatePointSize
};

struct CGeoLineType
{
    struct Part
    {
        enum Kind : uint8_t
        {
            Casing = 0,
            Stroke = 1,
            Marker = 2, ///< a drawing laid along the line
            Double = 3  ///< two lines side by side
        };
        enum Direction : uint8_t
        {
            Repeated = 0,
            Once = 1,
            OnceFromEnd = 2
        };

        Kind kind = Stroke;
        uint8_t width = 0; ///< tenths
        LineCap cap = LineCap::Butt;
        LineJoin join = LineJoin::Miter;
        int16_t offset = 0;        ///< tenths to the side of the line
        std::vector<float> dashes; ///< millimetres
        QRgb penColor = 0;
        QRgb brushColor = 0;
        float distance = 0;                    ///< millimetres between the lines of a double one
        std::vector<CShape::Command> commands; ///< of a marker: x along the line, y across
        uint8_t direction = Repeated;
    };

    uint32_t id = 0;
    QString name;
    std::vector<Part> parts;
};

struct CGeoFillType
{
    enum Kind : uint8_t
    {
        Solid = 0,
        Empty = 1,
        Bits = 2,
        Symbols = 3,
        Picture = 4,
        Shadowed = 5
    };

    uint32_t id = 0;
    QString name;
    Kind kind = Solid;
    QRgb frontColor = 0;
    QRgb backColor = 0;
    /// Bits: rows from the top, each of whole bytes, the lowest bit on the left; a pixel each at 96 DPI.
    QByteArray pattern;
    uint32_t patternWidth = 0;
    uint32_t patternHeight = 0;
    /// Symbols: the shape, and the size of its cell in millimetres; the height is stored negative.
    uint32_t shape = 0;
    float cellWidth = 0;
    float cellHeight = 0;
    /// Shadowed: pixels at 96 DPI.
    int16_t shadowX = 0;
    int16_t shadowY = 0;

    /// Picture: its pixels are for 96 DPI.
    RImage picture;

    /// What is repeated, made when it is first needed like this.
    struct Look
    {
        double zoom = 0;
        QRgb frontColor = 0;
        QRgb backColor = 0;

        bool operator==(const Look&) const = default;
    };
    RImage image;
    Look imageLook;
};

struct CLabelStyle
{
    enum Decoration : uint8_t
    {
        Plain = 0,
        Box = 1,
        Frame = 2,
        Shape = 3, ///< behind the text, which is narrowed to the width limit
        Halo = 4,
        FramedBox = 5,
        StretchedShape = 6 ///< a shape of the width limit is stretched to the text
    };

    uint32_t id = 0;
    QString name;
    QString faceName;     ///< empty: the renderer's
    uint8_t fontSize = 0; ///< points; 0: the renderer's height and weight
    uint32_t weight = 400;
    int16_t slant = 0; ///< degrees; 0: the renderer's
    QRgb penColor = 0;
    QRgb brushColor = 0;
    uint8_t decoration = Plain;
    // Pixels at 96 DPI
    uint8_t decorationSize = 1;
    uint32_t shape = 0;
    int32_t shapeX = 0;
    int32_t shapeY = 0;
    uint8_t widthLimit = 0; ///< the corner radius of boxes
};
