#pragma once

#include <optional>
#include <vector>

#include <QByteArray>
#include <QString>

namespace demo {

/// Firmware for one type of device.
struct FirmwareFile
{
    QString type; ///< also the folder's name
    QString version;
    bool isDamaged = false;

    /// What the server has, the newest of each type last.
    static const std::vector<FirmwareFile>& all();
    static const FirmwareFile& newest(const QString& type);

    QString name() const { return type + u'_' + version + QLatin1String(".bin"); }
    QByteArray content() const;
    /// Checks a file as devices do; nothing when it is damaged.
    static std::optional<FirmwareFile> read(const QByteArray& content);
};

} // namespace demo
