#pragma once

#include <QDir>
#include <QFont>
#include <QGuiApplication>
#include <QImage>
#include <QTest>

/// Texts of a window's own font look the same on every machine from now on.
inline void useKeptFont()
{
    QFont font;
    font.setFamilies({QStringLiteral("Open Sans"), QStringLiteral("WenQuanYi Micro Hei")});
    QGuiApplication::setFont(font);
}

/// The square in which two pictures differ most, by more than versions of fonts and drawing libraries do;
/// empty when they are the same. Squares, because a single small symbol is nothing beside a whole picture.
inline QRect differingSquare(const QImage& picture, const QImage& other)
{
    constexpr int side = 16, step = side / 2, rounding = 4;
    constexpr int mostDifference = 3 * 255; // as of three pixels, black instead of white
    if (picture.size() != other.size())
        return picture.rect() | other.rect();
    const int columns = picture.width() / step + 1;
    std::vector<int> differing(size_t(columns) *
                               size_t(picture.height() / step + 1)); // by quarters of squares
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            const QRgb a = picture.pixel(x, y), b = other.pixel(x, y);
            const int apart = std::max({std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)),
                                        std::abs(qBlue(a) - qBlue(b))});
            if (apart > rounding)
                differing[size_t(y / step) * size_t(columns) + size_t(x / step)] += apart;
        }
    }
    QRect worst;
    int most = mostDifference;
    const int rows = int(differing.size()) / columns;
    const auto quarter = [&](int row, int column) {
        return row < rows && column < columns ? differing[size_t(row) * size_t(columns) + size_t(column)] : 0;
    };
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const int sum = quarter(row, column) + quarter(row, column + 1) + quarter(row + 1, column) +
                            quarter(row + 1, column + 1);
            if (sum > most) {
                most = sum;
                worst = {column * step, row * step, side, side};
            }
        }
    }
    return worst;
}

/// Fails the test when a picture differs from the one of that name kept beside the test. What was drawn is
/// then saved in the temporary folder: look at it, and keep it if it is right.
inline void comparePicture(const QImage& picture, const QString& name)
{
    const QRect square = differingSquare(picture, QImage(name).convertToFormat(picture.format()));
    if (square.isEmpty())
        return;
    const QString changed = QDir::temp().filePath(name);
    constexpr int smallest = 0;
    picture.save(changed, nullptr, smallest);
    QFAIL(qPrintable(QStringLiteral("It differs from %1, most of all at %2, %3; the new picture is %4")
                         .arg(name)
                         .arg(square.x())
                         .arg(square.y())
                         .arg(changed)));
}
