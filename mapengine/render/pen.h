#pragma once

#include <cstdint>
#include <vector>

#include <QRgb>

/// Ends of a line. The values are those of symbol files.
enum class LineCap : uint8_t
{
    Butt = 0,
    Square = 1,
    Round = 2
};

/// Corners of a line. The values are those of symbol files.
enum class LineJoin : uint8_t
{
    Miter = 0,
    MiterRevert = 1,
    Round = 2,
    Bevel = 3,
    MiterRound = 4
};

/// How a line is drawn. Lengths are pixels before the renderer's matrix; colours are ARGB.
class RPen
{
public:
    RPen() = default;
    RPen(QRgb color, float width) : width(width), color(color) {}

    float GetWidth() const { return width; }
    void SetWidth(float newWidth) { width = newWidth; }
    QRgb GetColor() const { return color; }
    void SetColor(QRgb newColor) { color = newColor; }
    LineCap GetLineCap() const { return cap; }
    void SetLineCap(LineCap newCap) { cap = newCap; }
    LineJoin GetLineJoin() const { return join; }
    void SetLineJoin(LineJoin newJoin) { join = newJoin; }
    /// Lengths of dash, gap, dash, gap ...; a dash left without a gap gets one as long as itself. Empty for a
    /// solid line.
    const std::vector<float>& GetDashPattern() const { return dashes; }
    void SetDashPattern(const std::vector<float>& lengths) { dashes = lengths; }

private:
    float width = 1;
    QRgb color = 0xff000000;
    LineCap cap = LineCap::Round;
    LineJoin join = LineJoin::Round;
    std::vector<float> dashes;
};
