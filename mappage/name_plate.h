#pragma once

#include <QImage>

class QPainter;

/// How many pixels of the screen stand for one at 96 DPI.
double ScreenZoom();

/// The plate with a name that stands above a position. Its pixels are those of the screen; very long names
/// are cut.
struct NamePlate
{
    static constexpr QRgb vehicle = 0xFF2E88C4;
    static constexpr QRgb offLine = 0xFF363636;
    static constexpr int widest = 200; ///< at 96 DPI

    NamePlate() = default;
    NamePlate(const QString& text, QRgb color);

    QImage image;
    QPoint corner; ///< its top-left pixel, seen from the position
};
