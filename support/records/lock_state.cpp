#include "support/records/lock_state.h"

#include "support/base/bytes.h"
#include "support/base/text.h"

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
