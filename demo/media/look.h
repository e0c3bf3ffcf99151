#pragma once

#include <QDateTime>
#include <QImage>

#include "demo/media/domes.h"
#include "demo/media/video.h"

namespace demo {

/// What makes the pictures of one camera differ from those of its scene.
struct Look
{
    Motion motion;
    /// As devices count them, from 0 to 63.
    struct Colours
    {
        int brightness = 28;
        int chroma = 31;
        int contrast = 24;
        int saturation = 31;
        bool operator==(const Colours&) const = default;
    } colours;
    std::vector<QRectF> covers; ///< black, in shares of the picture
    /// Written into the picture itself.
    QString name = {};
    Qt::Alignment namePlace = {};

    /// The pictures are those of the scene.
    bool isPlain() const;
};

struct Caption
{
    QString left;
    QString right;
    bool hasTime = true; ///< the moment stands before the left text

    /// The left text as it stands at a moment.
    QString text(const QDateTime& moment) const;
};

/// All that is seen through a camera.
struct Shown
{
    Scene scene = Scene::RoadByDay;
    Look look;
    Caption caption;
};

/// Draws what is seen through cameras, in one size.
class LookPainter
{
public:
    explicit LookPainter(QSize size);

    /// As it is now, in planes for the encoder.
    QByteArray paint(const Shown& shown);
    /// As it was when it was taken, as a file.
    QByteArray photograph(const Shown& shown, const QDateTime& taken);

private:
    QByteArray paint(const Shown& shown, const QDateTime& moment);

    const QSize size;
    const PlaneMaker planeMaker;
    QImage image;
    QImage strip;
    QString written; ///< in the strip
};

} // namespace demo
