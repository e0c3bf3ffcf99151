#pragma once

#include <initializer_list>

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <QVariant>

#include "support/base/export.h"

/// Text in the platform's Chinese code page (936), which its older files and messages hold.
BASE_EXPORT QString fromGbk(QByteArrayView bytes);
/// Characters the code page lacks become '?'. With a limit the text is cut at a character border.
BASE_EXPORT QByteArray toGbk(const QString& text, qsizetype maxBytes = -1);

/// Fills the printf placeholders of an interface text (%s %d %u %x %f with flags, width and precision; %%)
/// from the values, in order. A placeholder without a value, or one of another kind, stays as written.
BASE_EXPORT QString fillText(const QString& format, std::initializer_list<QVariant> values);
/// The placeholders of an interface text, as written and in order.
BASE_EXPORT QStringList placeholders(const QString& format);

/// Makes one plain file or folder name of a text that comes from outside: separators, control characters and
/// names that mean a folder become '_'; never empty. With an ending, the usual length fits the 255 bytes that
/// a file system takes.
BASE_EXPORT QString safeFileName(const QString& text, qsizetype longest = 60);
