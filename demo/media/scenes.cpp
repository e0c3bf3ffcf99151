#include "demo/media/scenes.h"

#include <cmath>

#include <QPainter>
#include <QPainterPath>
#include <QRandomGenerator>

namespace demo {

namespace {

/// Between -1 and 1, a whole number of times in the scene.
double wave(double moment, int times, double shift = 0)
{
    return std::sin(2 * M_PI * (moment * times + shift));
}

void fill(QPainter& painter, const QColor& colour, const QPolygonF& shape)
{
    painter.setPen(Qt::NoPen);
    painter.setBrush(colour);
    painter.drawPolygon(shape);
}

constexpr QRectF wide = sceneArea;

struct Light
{
    QColor sky, haze, far, ground, road, line;
    bool lamps;
};

/// Seen from behind the windscreen: metres ahead and to the right become units of the picture.
struct Road
{
    static constexpr double horizon = 140;
    double middle = 320;

    QPointF at(double right, double ahead) const
    {
        return {middle + right * 330 / ahead, horizon + 680 / ahead};
    }
    double size(double ahead) const { return 330 / ahead; } ///< of a metre
};

void paintCar(QPainter& painter, QPointF below, double metre, const QColor& colour, bool isLorry,
              const QColor& lamps)
{
    const double width = metre * (isLorry ? 2.5 : 1.9);
    const double height = metre * (isLorry ? 3.2 : 1.5);
    const QRectF body(below.x() - width / 2, below.y() - height, width, height * 0.92);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 90));
    painter.drawEllipse(
        QRectF(body.left() - width * 0.06, below.y() - height * 0.12, width * 1.12, height * 0.16));
    painter.setBrush(colour);
    painter.drawRoundedRect(body, metre * 0.2, metre * 0.2);
    painter.setBrush(isLorry ? colour.darker(112) : QColor(46, 58, 70));
    painter.drawRect(
        QRectF(body.left() + width * 0.12, body.top() + height * 0.1, width * 0.76, height * 0.32));
    painter.setBrush(lamps);
    for (const double side : {0.04, 0.8})
        painter.drawRect(
            QRectF(body.left() + width * side, body.bottom() - height * 0.34, width * 0.16, height * 0.12));
}

void paintRoad(QPainter& painter, const Light& light, double moment)
{
    const Road road;
    QLinearGradient sky(0, 0, 0, Road::horizon);
    sky.setColorAt(0, light.sky);
    sky.setColorAt(1, light.haze);
    painter.fillRect(QRectF(wide.left(), wide.top(), wide.width(), Road::horizon + 1 - wide.top()), sky);

    QRandomGenerator random(7);
    const auto paintHouses = [&](double from, double to) {
        for (double x = from; x < to; x += 16 + random.bounded(22)) {
            const QRectF house(x, Road::horizon - 14 - random.bounded(46), 14 + random.bounded(24), 70);
            painter.fillRect(house, light.far.lighter(100 + random.bounded(16)));
            for (int window = 0; light.lamps && window < 5; ++window)
                painter.fillRect(
                    QRectF(house.left() + 3 + random.bounded(10), house.top() + 4 + random.bounded(24), 2, 2),
                    QColor(240, 205, 120));
        }
    };
    paintHouses(-10, wide.right());
    paintHouses(wide.left(), -30);

    painter.fillRect(QRectF(wide.left(), Road::horizon, wide.width(), wide.bottom() - Road::horizon),
                     light.ground);
    fill(painter, light.road, {road.at(-5.6, 400), road.at(5.6, 400), road.at(5.6, 3), road.at(-5.6, 3)});
    for (const double edge : {-5.2, 5.2})
        fill(painter, light.line,
             {road.at(edge - 0.08, 300), road.at(edge + 0.08, 300), road.at(edge + 0.08, 3),
              road.at(edge - 0.08, 3)});

    // 108 metres in a round: nine dashes, six trees.
    const double driven = moment * 108;
    for (const double lane : {-1.75, 1.75}) {
        for (double ahead = 12 - std::fmod(driven, 12); ahead < 140; ahead += 12) {
            const double near = std::max(ahead, 3.0);
            const double far = ahead + 5;
            if (far > near)
                fill(painter, light.line,
                     {road.at(lane - 0.08, far), road.at(lane + 0.08, far), road.at(lane + 0.08, near),
                      road.at(lane - 0.08, near)});
        }
    }
    for (double ahead = 180 - std::fmod(driven, 18); ahead > 5; ahead -= 18) {
        for (const double side : {-9.5, 9.5}) {
            const QPointF foot = road.at(side, ahead);
            const double metre = road.size(ahead);
            if (light.lamps) {
                painter.fillRect(
                    QRectF(foot.x() - metre * 0.08, foot.y() - metre * 7, metre * 0.16, metre * 7),
                    light.far);
                QRadialGradient glow(foot.x() - side / 9.5 * metre, foot.y() - metre * 7, metre * 2.2);
                glow.setColorAt(0, QColor(255, 214, 130, 230));
                glow.setColorAt(1, QColor(255, 190, 90, 0));
                painter.setBrush(glow);
                painter.drawEllipse(glow.center(), metre * 2.2, metre * 2.2);
            } else {
                painter.fillRect(
                    QRectF(foot.x() - metre * 0.15, foot.y() - metre * 3, metre * 0.3, metre * 3),
                    QColor(84, 72, 58));
                painter.setBrush(light.ground.darker(135));
                painter.drawEllipse(foot - QPointF(0, metre * 4.2), metre * 1.8, metre * 2.4);
            }
        }
    }

    const QColor rear = light.lamps ? QColor(255, 60, 40) : QColor(170, 40, 34);
    const double lorry = 34 + 8 * wave(moment, 1);
    const double car = 17 + 3 * wave(moment, 1, 0.4);
    const double oncoming = 150 - std::fmod(moment * 2, 1) * 146;
    paintCar(painter, road.at(3.5, lorry), road.size(lorry), QColor(228, 230, 232), true, rear);
    paintCar(painter, road.at(0.2 * wave(moment, 2), car), road.size(car), QColor(176, 40, 36), false, rear);
    paintCar(painter, road.at(-3.5, oncoming), road.size(oncoming), QColor(52, 88, 130), false,
             QColor(255, 248, 214));

    QPainterPath bonnet;
    bonnet.moveTo(0, 336);
    bonnet.quadTo(320, 308, 640, 336);
    bonnet.lineTo(640, 360);
    bonnet.lineTo(0, 360);
    painter.fillPath(bonnet, QColor(22, 25, 28));
    painter.fillRect(QRectF(0, 359, 640, wide.bottom() - 359), QColor(22, 25, 28));
}

/// The driver, lit by an infra-red lamp.
void paintCabin(QPainter& painter, double moment)
{
    const auto grey = [](int value) { return QColor(value, value, value + 2); };
    painter.fillRect(QRectF(0, 0, 640, 360), grey(74));
    // Fields and trees pass behind the side window.
    const QPolygonF window{QPointF(420, 40), QPointF(640, 24), QPointF(640, 190), QPointF(440, 176)};
    QPainterPath glass;
    glass.addPolygon(window);
    painter.save();
    painter.setClipPath(glass);
    painter.fillRect(QRectF(400, 0, 240, 200), grey(196));
    painter.setPen(Qt::NoPen);
    painter.setBrush(grey(138));
    for (int tree = 0; tree < 6; ++tree)
        painter.drawEllipse(QPointF(360 + std::fmod(tree * 60 + moment * 360 * 4, 360), 150), 30, 44);
    painter.fillRect(QRectF(400, 160, 240, 40), grey(120));
    painter.restore();
    painter.setPen(QPen(grey(40), 7));
    painter.setBrush(Qt::NoBrush);
    painter.drawPolygon(window);

    const QPointF head(250 + 5 * wave(moment, 1), 138 + 2 * wave(moment, 5));
    painter.setPen(Qt::NoPen);
    painter.setBrush(grey(52));
    painter.drawRoundedRect(QRectF(168, 96, 164, 250), 34, 34); // seat
    painter.setBrush(grey(150));
    painter.drawRoundedRect(QRectF(148, 214, 204, 170), 60, 60); // jacket
    painter.setPen(QPen(grey(48), 9));
    painter.drawLine(QPointF(196, 222), QPointF(320, 336)); // belt
    painter.setPen(Qt::NoPen);
    painter.setBrush(grey(204));
    painter.drawRect(QRectF(head.x() - 17, 176, 34, 48));
    painter.drawEllipse(head, 42, 53);
    painter.setBrush(grey(34));
    painter.drawChord(QRectF(head.x() - 47, head.y() - 62, 94, 84), 0, 180 * 16); // cap
    painter.drawRoundedRect(QRectF(head.x() - 50, head.y() - 23, 92, 9), 4, 4);
    const bool blinks = std::fmod(moment * 3, 1) < 0.04;
    for (const double eye : {-17.0, 15.0})
        painter.drawEllipse(head + QPointF(eye, 2), 5, blinks ? 0.8 : 3.6);
    painter.setPen(QPen(grey(130), 3));
    painter.drawLine(head + QPointF(-10, 30), head + QPointF(10, 30));

    painter.save();
    painter.translate(286, 352);
    painter.rotate(22 * wave(moment, 1, 0.2));
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(grey(24), 15));
    painter.drawEllipse(QPointF(), 142, 92);
    painter.setPen(QPen(grey(24), 11));
    painter.drawLine(QPointF(-136, -12), QPointF(136, -12));
    painter.setPen(Qt::NoPen);
    painter.setBrush(grey(196));
    for (const double hand : {-124.0, 124.0})
        painter.drawEllipse(QPointF(hand, -46), 19, 15);
    painter.restore();
    painter.fillRect(QRectF(0, 330, 640, 30), grey(22));
}

/// Along the vehicle's flank, backwards.
void paintSide(QPainter& painter, double moment)
{
    const Light day{QColor(150, 178, 200),
                    QColor(214, 222, 224),
                    QColor(150, 160, 166),
                    QColor(128, 142, 104),
                    QColor(104, 108, 112),
                    QColor(232, 232, 226),
                    false};
    const Road road{.middle = 250};
    painter.fillRect(QRectF(0, 0, 640, Road::horizon), day.haze);
    painter.fillRect(QRectF(0, Road::horizon - 22, 640, 23), day.far);
    painter.fillRect(QRectF(0, Road::horizon, 640, 220), day.ground);
    fill(painter, day.road, {road.at(-5, 400), road.at(6, 400), road.at(6, 3), road.at(-5, 3)});
    const double driven = moment * 108;
    for (double ahead = std::fmod(driven, 12); ahead < 140; ahead += 12) {
        const double near = std::max(ahead, 3.0);
        fill(
            painter, day.line,
            {road.at(-1.6, ahead + 5), road.at(-1.44, ahead + 5), road.at(-1.44, near), road.at(-1.6, near)});
    }
    for (double ahead = 162 + std::fmod(driven, 18); ahead > 5; ahead -= 18) {
        const QPointF foot = road.at(-8, ahead);
        const double metre = road.size(ahead);
        painter.fillRect(QRectF(foot.x() - metre * 0.1, foot.y() - metre * 5, metre * 0.2, metre * 5),
                         QColor(120, 122, 120));
        painter.fillRect(QRectF(foot.x(), foot.y() - metre * 5, metre * 1.4, metre * 0.2),
                         QColor(120, 122, 120));
    }
    const double follower = 22 + 9 * wave(moment, 1);
    paintCar(painter, road.at(-3.3, follower), road.size(follower), QColor(236, 236, 234), false,
             QColor(250, 250, 244));

    fill(painter, QColor(226, 229, 231),
         {QPointF(330, 96), QPointF(640, -40), QPointF(640, 360), QPointF(330, 190)});
    fill(painter, QColor(30, 92, 152),
         {QPointF(330, 136), QPointF(640, 120), QPointF(640, 214), QPointF(330, 158)});
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(34, 36, 38));
    painter.drawEllipse(QPointF(520, 318), 46, 56);
    painter.setBrush(QColor(150, 154, 158));
    painter.drawEllipse(QPointF(520, 318), 18, 24);
}

/// Boxes in the load space; light falls in through the gap of the door and wanders.
void paintCargo(QPainter& painter, double moment)
{
    const QRectF back(210, 96, 220, 150);
    fill(painter, QColor(96, 97, 94), {QPointF(0, 0), QPointF(640, 0), back.topRight(), back.topLeft()});
    fill(painter, QColor(112, 112, 106),
         {QPointF(0, 360), QPointF(640, 360), back.bottomRight(), back.bottomLeft()});
    fill(painter, QColor(124, 126, 122), {QPointF(0, 0), back.topLeft(), back.bottomLeft(), QPointF(0, 360)});
    fill(painter, QColor(116, 118, 114),
         {QPointF(640, 0), back.topRight(), back.bottomRight(), QPointF(640, 360)});
    painter.fillRect(back, QColor(148, 150, 144));
    painter.fillRect(QRectF(317, 96, 6, 150), QColor(236, 232, 204));

    const double light = 320 + 210 * wave(moment, 1);
    fill(painter, QColor(240, 232, 190, 70),
         {QPointF(316, 246), QPointF(324, 246), QPointF(light + 70, 360), QPointF(light - 70, 360)});

    const double shake = 1.6 * wave(moment, 24) * std::max(0.0, wave(moment, 2));
    const auto box = [&](double x, double y, double size, double sway) {
        const double left = x + shake * sway;
        const double depth = size * 0.24;
        const double inward = x < 320 ? depth : -depth;
        const QColor card(178, 146, 104);
        fill(painter, card.lighter(118),
             {QPointF(left, y), QPointF(left + size, y), QPointF(left + size + inward, y - depth),
              QPointF(left + inward, y - depth)});
        const double edge = x < 320 ? left + size : left;
        fill(painter, card.darker(128),
             {QPointF(edge, y), QPointF(edge + inward, y - depth),
              QPointF(edge + inward, y + size * 0.8 - depth), QPointF(edge, y + size * 0.8)});
        painter.fillRect(QRectF(left, y, size, size * 0.8), card);
        painter.fillRect(QRectF(left + size * 0.44, y, size * 0.12, size * 0.8), card.lighter(122));
    };
    box(190, 196, 54, 0.5);
    box(396, 204, 50, 0.5);
    box(120, 218, 84, 0.8);
    box(440, 206, 94, 0.8);
    box(452, 140, 72, 1.4);
    box(22, 208, 124, 1);
    box(40, 112, 104, 1.7);
}

/// What lies beside the gate: a hall with its doors on the left, pumps under a roof on the right, bays in
/// front.
void paintYard(QPainter& painter)
{
    painter.fillRect(QRectF(-300, 40, 250, 150), QColor(202, 198, 186));
    painter.fillRect(QRectF(-306, 28, 262, 14), QColor(112, 60, 52));
    for (int door = 0; door < 3; ++door)
        painter.fillRect(QRectF(-284 + door * 78, 96, 60, 94), QColor(62 + door * 24, 98, 116));
    painter.fillRect(QRectF(700, 66, 240, 22), QColor(3, 118, 164));
    for (const double post : {724.0, 906.0})
        painter.fillRect(QRectF(post, 88, 10, 118), QColor(228, 230, 230));
    for (const double pump : {772.0, 846.0}) {
        painter.fillRect(QRectF(pump, 146, 26, 60), QColor(206, 40, 34));
        painter.fillRect(QRectF(pump + 5, 152, 16, 14), QColor(232, 238, 240));
    }
    for (double bay = -300; bay < 940; bay += 90)
        fill(painter, QColor(214, 214, 208),
             {QPointF(bay, 372), QPointF(bay + 5, 372), QPointF(bay - 25, 450), QPointF(bay - 30, 450)});
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(244, 240, 214));
    painter.drawEllipse(QPointF(560, -44), 22, 22); // the sun
}

/// A lorry by its left end, and a barrier, 1 when it is up.
void paintGate(QPainter& painter, double lorry, double open)
{
    painter.fillRect(wide, QColor(188, 206, 218));
    painter.fillRect(QRectF(wide.left(), 96, wide.width(), 70), QColor(160, 168, 164));
    painter.fillRect(QRectF(wide.left(), 160, wide.width(), wide.bottom() - 160), QColor(126, 129, 130));
    painter.fillRect(QRectF(wide.left(), 226, wide.width(), 5), QColor(226, 206, 110));
    paintYard(painter);
    painter.fillRect(QRectF(30, 92, 110, 126), QColor(222, 222, 214));
    painter.fillRect(QRectF(48, 112, 74, 44), QColor(70, 92, 108));

    painter.fillRect(QRectF(lorry, 150, 230, 104), QColor(238, 240, 240));
    painter.fillRect(QRectF(lorry, 196, 230, 16), QColor(3, 118, 164));
    painter.fillRect(QRectF(lorry + 234, 182, 74, 72), QColor(192, 64, 44));
    painter.fillRect(QRectF(lorry + 268, 190, 34, 28), QColor(44, 58, 70));
    painter.setPen(QPen(QColor(150, 152, 154), 8));
    painter.setBrush(QColor(30, 32, 34));
    for (const double wheel : {44.0, 92.0, 264.0})
        painter.drawEllipse(QPointF(lorry + wheel, 258), 18, 18);

    painter.save();
    painter.translate(160, 236);
    painter.rotate(-78 * open);
    for (int piece = 0; piece < 10; ++piece)
        painter.fillRect(QRectF(piece * 30, -5, 30, 10),
                         piece % 2 ? QColor(244, 244, 240) : QColor(206, 40, 34));
    painter.restore();
    painter.fillRect(QRectF(146, 206, 28, 80), QColor(232, 168, 30));
}

} // namespace

void paintScene(QPainter& painter, Scene scene, double moment)
{
    static const Light day{QColor(112, 158, 196),
                           QColor(212, 224, 228),
                           QColor(150, 166, 178),
                           QColor(112, 136, 92),
                           QColor(96, 100, 104),
                           QColor(236, 236, 230),
                           false};
    static const Light dusk{QColor(92, 84, 122),
                            QColor(240, 166, 110),
                            QColor(102, 84, 98),
                            QColor(78, 76, 62),
                            QColor(72, 70, 76),
                            QColor(214, 196, 180),
                            false};
    static const Light night{QColor(8, 12, 24),
                             QColor(28, 34, 52),
                             QColor(30, 36, 48),
                             QColor(18, 24, 22),
                             QColor(36, 38, 44),
                             QColor(176, 174, 160),
                             true};
    switch (scene) {
    case Scene::RoadByDay:
        return paintRoad(painter, day, moment);
    case Scene::RoadAtDusk:
        return paintRoad(painter, dusk, moment);
    case Scene::RoadAtNight:
        return paintRoad(painter, night, moment);
    case Scene::Cabin:
        return paintCabin(painter, moment);
    case Scene::RightSide:
        return paintSide(painter, moment);
    case Scene::LeftSide:
        painter.translate(640, 0);
        painter.scale(-1, 1);
        return paintSide(painter, moment);
    case Scene::Cargo:
        return paintCargo(painter, moment);
    case Scene::Gate:
        return paintGate(painter, -640 + moment * 1600,
                         std::clamp(3 * std::sin(M_PI * moment) - 0.6, 0.0, 1.0));
    case Scene::EntranceClosed:
        return paintGate(painter, -170, 0); // it waits
    case Scene::EntranceOpen:
        return paintGate(painter, -640 + moment * 1600, 1);
    }
}

void paintCaptionBar(QPainter& painter)
{
    painter.fillRect(QRectF(0, 334, 640, 26), QColor(22, 25, 28));
}

} // namespace demo
