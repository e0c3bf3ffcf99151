#include "demo/media/sound.h"

#include <cmath>

namespace demo {

namespace {

/// 13 bits with sign to 8: three bits tell the power of two, four the steps within it.
char toALaw(int sample)
{
    const int sign = sample >= 0 ? 0x80 : 0;
    const int size = std::min(std::abs(sample), 4095);
    int power = 0;
    while (size >> (power + 5) != 0)
        ++power;
    const int steps = power == 0 ? size >> 1 : size >> power;
    return char((sign | power << 4 | (steps & 15)) ^ 0x55);
}

} // namespace

QByteArray engineSound(int vehicle, int picture)
{
    constexpr int samples = 320;
    // Whole numbers of waves a second: it goes on without a click.
    const int pitch = 70 + vehicle % 8 * 6;
    QByteArray sound(samples, Qt::Uninitialized);
    for (int i = 0; i < samples; ++i) {
        const int at = (picture * samples + i) % 8000;
        const double turn = 2 * M_PI * pitch * at / 8000;
        double value = 300 * std::sin(turn) + 160 * std::sin(2 * turn) + 90 * std::sin(3 * turn + 1);
        if (at < 160)
            value += 900 * std::sin(2 * M_PI * at / 8) * (1 - at / 160.0);
        sound[i] = toALaw(int(value));
    }
    return sound;
}

} // namespace demo
