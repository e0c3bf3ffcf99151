#pragma once

#include <QByteArray>
#include <QStringList>

/// The longest message to a vehicle, in bytes of the platform's code page.
inline constexpr qsizetype LongestMessage = 1023;
/// A message in the platform's code page, in which a line break has two bytes.
QByteArray messageBytes(const QString& message);

/// Messages that the operator keeps ready, in SMS.dat: one record of 1024 bytes each.
QStringList readMessagePresets();
/// On failure error says why, and the old ones stay: the disk is full, or a message has characters that the
/// platform's code page lacks.
bool writeMessagePresets(const QStringList& presets, QString* error);
