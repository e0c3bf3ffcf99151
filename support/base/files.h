#pragma once

#include <optional>

#include <QByteArray>
#include <QString>

#include "support/base/export.h"

/// Writes a whole file aside and renames it, so that a failure leaves the old one. On failure error says why.
BASE_EXPORT bool writeFile(const QString& path, const QByteArray& content, QString* error = nullptr);

/// The whole file; nothing when it cannot be read or is larger than the limit.
BASE_EXPORT std::optional<QByteArray> readFile(const QString& path, qint64 limit = 64 << 20);

/// Gives a damaged file another name, which ends in ".damaged", so that a new one may take its place.
BASE_EXPORT void putAside(const QString& path);

/// Where things lie. Every folder but data() is made on first use.
namespace Folders {

/// What the program brings along, only read: Language, Skin, Sound, sysdata.
BASE_EXPORT QString data();
/// The operator's settings, remembered logins and databases.
BASE_EXPORT QString settings();
/// What the operator keeps: pictures, recordings and exports, unless the settings name other folders.
BASE_EXPORT QString media();
/// Logs and crash records.
BASE_EXPORT QString logs();
/// What can be fetched again, such as map tiles.
BASE_EXPORT QString cache();

} // namespace Folders
