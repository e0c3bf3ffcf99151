#include "support/records/device_id.h"

#include <cstring>

DeviceId::DeviceId(QStringView text)
{
    const qsizetype length = std::min(text.size(), qsizetype(characters.size()) - 1);
    for (qsizetype i = 0; i < length; ++i) {
        const char16_t character = text[i].unicode();
        characters[size_t(i)] = character > 0 && character < 0x80 ? char(character) : '?';
    }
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
