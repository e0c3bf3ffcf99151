#include "support/records/device_id.h"

#include <cstring>

DeviceId::DeviceId(QStringView text) : DeviceId(QByteArrayView(text.left(MaxLength).toUtf8())) {}

DeviceId::DeviceId(QByteArrayView text)
{
    const QByteArrayView kept = text.first(std::min(text.size(), MaxLength));
    std::transform(kept.begin(), kept.end(), characters.begin(),
                   [](char character) { return character > 0 ? character : '?'; });
}

DeviceId DeviceId::device() const
{
    DeviceId id = *this;
    std::fill(id.characters.begin() + DeviceLength, id.characters.end(), '\0');
    return id;
}

DeviceId DeviceId::channel(const char* end) const
{
    DeviceId id = device();
    const size_t length = std::strlen(id.characters.data());
    std::strncpy(id.characters.data() + length, end, 3);
    return id;
}

int DeviceId::channelNumber() const
{
    const QString all = text();
    return all.size() < 2 ? 0 : all.right(2).toInt();
}

int DeviceId::channelKind() const
{
    const size_t length = std::strlen(characters.data());
    if (length < 3)
        return 0;
    const char kind = characters[length - 3];
    if (kind >= '0' && kind <= '6')
        return kind - '0';
    if (kind >= 'A' && kind <= 'D')
        return 17 + kind - 'A';
    return 0;
}
