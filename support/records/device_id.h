#pragma once

#include <array>
#include <compare>

#include <QHashFunctions>
#include <QString>

#include "support/records/export.h"

/// Names a device, or one of its channels: 28 characters for the device and, for a channel, three more ("001"
/// is the first camera, "000" the device itself as a node of the tree). A plain value of 32 bytes.
class RECORDS_EXPORT DeviceId
{
public:
    /// The ends of a device's channels that every device has.
    static constexpr char Node[] = "000";
    static constexpr char Locks[] = "400";
    static constexpr char Position[] = "910";

    constexpr DeviceId() = default;
    /// At most 31 characters are kept.
    explicit DeviceId(QStringView text);
    explicit DeviceId(QByteArrayView text);

    bool isEmpty() const { return characters[0] == '\0'; }
    QString text() const { return QString::fromLatin1(characters.data()); }
    /// The characters, filled up with zeros to 32.
    QByteArrayView bytes() const { return QByteArrayView(characters.data(), characters.size()); }

    /// The device alone, without the end that names a channel: what its positions and alarms carry.
    DeviceId device() const;
    /// A channel of the same device by its three-character end.
    DeviceId channel(const char* end) const;
    /// Whether this is a device as a node of the tree.
    bool isNode() const { return *this == channel(Node); }

    /// Number of the channel on its device, from 1; 0 for the device.
    int channelNumber() const;
    /// Kind of the channel in the device's own numbering.
    int channelKind() const;

    friend auto operator<=>(const DeviceId&, const DeviceId&) = default;
    friend size_t qHash(const DeviceId& id, size_t seed = 0)
    {
        return qHashBits(id.characters.data(), id.characters.size(), seed);
    }

private:
    static constexpr int DeviceLength = 28;
    static constexpr qsizetype MaxLength = 31;
    std::array<char, 32> characters{}; ///< filled up with zeros
};

template <>
struct std::hash<DeviceId>
{
    size_t operator()(const DeviceId& id) const noexcept { return qHash(id); }
};
