#include "support/records/lock_state.h"

#include <algorithm>

#include "support/base/bytes.h"
#include "support/base/text.h"

bool ELockState::isKnown() const
{
    return state != UnknownSeal || std::ranges::any_of(locks, &LockPosition::isFitted);
}

int ELockState::seal(size_t position) const
{
    const LockPosition& lock = locks[position];
    if (state != Sealed)
        return lock.state;
    return lock.isFitted() ? Sealed : UnknownSeal;
}

std::optional<ELockState> ELockState::read(QByteArrayView bytes)
{
    constexpr qsizetype size = 72;
    constexpr int lowHalf = 0x0F;
    if (bytes.isEmpty())
        return {};
    const QByteArray whole = bytes.first(std::min(size, bytes.size())).toByteArray() + QByteArray(size, 0);

    ELockState lock;
    ByteReader reader(whole);
    reader.skip(4);
    lock.identification = fromGbk(reader.text(16));
    lock.state = reader.read<quint8>() & lowHalf;
    reader.skip(3);
    for (LockPosition& position : lock.locks) {
        position.type = reader.read<quint8>() & lowHalf;
        position.state = reader.read<quint8>() & lowHalf;
        reader.skip(2);
    }
    return lock;
}
