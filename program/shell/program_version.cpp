#include "program/shell/program_version.h"

#include <QLocale>
#include <QVersionNumber>

using namespace Qt::StringLiterals;

QString GetFileVersionText()
{
    return QStringLiteral(DUNMARROW_VERSION);
}

QString GetBuildTime()
{
    // The compiler writes "Mar  7 2026".
    const QDate date = QLocale::c().toDate(QStringLiteral(__DATE__).simplified(), u"MMM d yyyy"_s);
    return date.toString(Qt::ISODate) + u' ' + QStringLiteral(__TIME__);
}

bool IsNewerVersion(const QString& offered, const QString& own)
{
    const auto number = [](const QString& text) { return QVersionNumber::fromString(text).normalized(); };
    return number(offered) > number(own);
}
