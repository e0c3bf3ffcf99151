#pragma once

#include <optional>

#include <QByteArray>
#include <QString>

/// Small things that several windows need.

/// What a result code means, from the edition's ErrorReport or LoginReport; never empty.
QString GetErrorText(quint32 code, const QString& reportPath);

/// Value of a key in "key=value&key=value"; nothing without the key.
std::optional<QString> GetQueryValue(const QString& text, const QString& key);

/// Great-circle distance in kilometres, to the decimetre.
double GetDistanceKm(double latitude1, double longitude1, double latitude2, double longitude2);

/// Base64 among which blanks, line ends and the like may stand; nothing when it is cut or wrongly padded.
std::optional<QByteArray> Base64Decode(QByteArrayView text);

/// Opens the manual; false when there is none.
bool ShowHelpManual();
