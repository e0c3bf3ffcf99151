#pragma once

#include <QDir>
#include <QImage>
#include <QTest>

/// Fails the test when a picture differs from the one of that name kept beside the test, but for the small
/// differences that versions of fonts and drawing libraries make. What was drawn is then saved in the
/// temporary folder: look at it, and keep it if it is right.
inline void comparePicture(const QImage& picture, const QString& name)
{
    const auto differ = [](QRgb a, QRgb b) {
        const auto far = [](int x, int y) { return std::abs(x - y) > 24; };
        return far(qRed(a), qRed(b)) || far(qGreen(a), qGreen(b)) || far(qBlue(a), qBlue(b));
    };
    const QImage kept = QImage(name).convertToFormat(picture.format());
    int differing = 0;
    for (int y = 0; kept.size() == picture.size() && y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            differing += differ(picture.pixel(x, y), kept.pixel(x, y));
    if (kept.size() == picture.size() && differing <= picture.width() * picture.height() / 1000)
        return;
    const QString changed = QDir::temp().filePath(name);
    constexpr int smallest = 0;
    picture.save(changed, nullptr, smallest);
    QFAIL(qPrintable(
        QStringLiteral("%1 pixels differ from %2; the new picture is %3").arg(differing).arg(name, changed)));
}
