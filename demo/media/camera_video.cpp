#include "demo/media/camera_video.h"

#include <cmath>
#include <span>

#include <QDateTime>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>

#include "demo/wire/message.h"

namespace demo {

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

using Clock = Motion::Clock;

void writeName(QPainter& painter, const Look& look)
{
    // Programs without a GUI have no fonts.
    if (look.name.isEmpty() || !qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
        return;
    QFont font(QStringList{u"Open Sans"_s, u"WenQuanYi Micro Hei"_s});
    font.setPixelSize(18);
    painter.setFont(font);
    const QRectF room(12, 8, 616, 320);
    painter.setPen(QColor(20, 20, 20));
    painter.drawText(room.translated(1, 1), int(look.namePlace), look.name);
    painter.setPen(Qt::white);
    painter.drawText(room, int(look.namePlace), look.name);
}

/// Changes brightness and colours above the caption. Planes as the encoder takes them.
void colour(QByteArray& planes, QSize size, const Look::Colours& colours)
{
    if (colours == Look::Colours())
        return;
    const auto clamped = [](double value) { return char(uchar(std::clamp(value, 0.0, 255.0))); };
    const double contrast =
        colours.contrast <= 24 ? colours.contrast / 24.0 : 1 + (std::min(colours.contrast, 63) - 24) / 39.0;
    std::array<char, 256> light;
    for (size_t i = 0; i < light.size(); ++i)
        light[i] = clamped((double(i) - 126) * contrast + 126 + (colours.brightness - 28) * 3.0);
    const qsizetype width = size.width(), height = size.height() - size.height() / 15;
    for (char& pixel : std::span(planes.data(), size_t(width * height)))
        pixel = light[uchar(pixel)];

    const double angle = (colours.chroma - 31) * M_PI / 64;
    const double saturation = colours.saturation / 31.0;
    const double straight = std::cos(angle) * saturation, across = std::sin(angle) * saturation;
    char* blue = planes.data() + width * size.height();
    char* red = blue + width * size.height() / 4;
    for (qsizetype i = 0; i < width / 2 * (height / 2); ++i) {
        const double u = uchar(blue[i]) - 128, v = uchar(red[i]) - 128;
        blue[i] = clamped(128 + u * straight - v * across);
        red[i] = clamped(128 + u * across + v * straight);
    }
}

} // namespace

bool Look::isPlain() const
{
    const bool isAtHome = !motion.isEndless() && motion.at(Clock::now()) == View();
    return isAtHome && colours == Colours() && covers.empty() && name.isEmpty();
}

QString Caption::text() const
{
    return hasTime ? platformTime(QDateTime::currentDateTimeUtc()) + u"   "_s + left : left;
}

CameraVideo::CameraVideo(QSize size) : size(size), thread([this](const std::stop_token& stop) { run(stop); })
{
}

void CameraVideo::show(Scene scene, const Look& look, const Caption& caption)
{
    std::lock_guard lock(mutex);
    shown = {scene, look, caption};
}

std::vector<CameraVideo::Picture> CameraVideo::picturesFrom(quint64 number) const
{
    std::lock_guard lock(mutex);
    auto first = std::ranges::find(pictures, number, &Picture::number);
    const bool isNext = !pictures.empty() && number == pictures.back().number + 1;
    if (first == pictures.end() && !isNext) {
        for (auto picture = pictures.begin(); picture != pictures.end(); ++picture) {
            if (picture->isKey)
                first = picture;
        }
    }
    return {first, pictures.end()};
}

void CameraVideo::run(const std::stop_token& stop)
{
    constexpr auto pictureTime = 1000ms / picturesPerSecond;
    PictureEncoder encoder(size);
    const PlaneMaker planeMaker(size);
    QImage image(size, QImage::Format_RGB32);
    const QSize stripSize = SceneVideo::captionSize(size);
    QImage strip;
    QString written; ///< in the strip
    quint64 number = 0;
    for (auto due = Clock::now(); !stop.stop_requested();) {
        std::optional<Shown> now;
        {
            std::unique_lock lock(mutex);
            ended.wait_until(lock, stop, due, [] { return false; });
            now = shown;
        }
        due = std::max(due + pictureTime, Clock::now()); // a busy machine shows fewer
        if (!now)
            continue;

        const QDateTime moment = QDateTime::currentDateTimeUtc();
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(size.width() / 640.0, size.height() / 360.0);
        painter.save();
        const QRectF part = now->look.motion.at(Clock::now()).part();
        painter.scale(640 / part.width(), 640 / part.width());
        painter.translate(-part.topLeft());
        paintScene(painter, now->scene,
                   double(moment.toMSecsSinceEpoch() % (sceneSeconds * 1000)) / (sceneSeconds * 1000));
        painter.restore();
        writeName(painter, now->look);
        painter.resetTransform();
        const QString left = now->caption.text();
        if (const QString text = left + u'\n' + now->caption.right; text != written || strip.isNull()) {
            strip = captionStrip(stripSize, left, now->caption.right);
            written = text;
        }
        painter.drawImage(0, size.height() - stripSize.height(), strip);
        painter.end();

        QByteArray planes = planeMaker.planes(image);
        colour(planes, size, now->look.colours);
        for (const QRectF& cover : now->look.covers) {
            const QRect black = QRectF(cover.x() * size.width(), cover.y() * size.height(),
                                       cover.width() * size.width(), cover.height() * size.height())
                                    .toRect() &
                                QRect({}, size);
            for (int y = black.top(); y <= black.bottom(); ++y)
                std::fill_n(planes.data() + qsizetype(y) * size.width() + black.left(), black.width(),
                            char(16));
            for (int y = black.top() / 2; y <= black.bottom() / 2 && !black.isEmpty(); ++y) {
                for (int plane = 0; plane < 2; ++plane)
                    std::fill_n(planes.data() + qsizetype(size.width()) * size.height() +
                                    plane * qsizetype(size.width()) * size.height() / 4 +
                                    qsizetype(y) * size.width() / 2 + black.left() / 2,
                                black.width() / 2, char(128));
            }
        }

        const bool isKey = number++ % picturesPerSecond == 0;
        QByteArray bytes = encoder.encode(planes, isKey);
        std::lock_guard lock(mutex);
        if (isKey) {
            // Slow readers still find those of the last second.
            while (!pictures.empty() && pictures.front().number + picturesPerSecond < number)
                pictures.pop_front();
        }
        pictures.push_back({number, isKey, std::move(bytes)});
    }
}

} // namespace demo
