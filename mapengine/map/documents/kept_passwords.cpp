#include "mapengine/map/documents/kept_passwords.h"

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/log_center.h"
#include "support/base/files.h"
#include "support/base/protected_text.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

static QString keptFile()
{
    return Folders::settings() + "/databases.xml"_L1;
}

static XmlElement readKept()
{
    const auto content = readFile(keptFile());
    auto kept = content ? parseXml(*content) : std::nullopt;
    if (content && !kept)
        putAside(keptFile());
    return kept ? *kept : XmlElement{u"Databases"_s, {}, {}, {}};
}

/// The connection with its password; empty when none is kept.
static QString wholeOf(const XmlElement& kept, const QString& connection)
{
    for (const XmlElement& database : kept.children) {
        if (database.childText(u"Connection") == connection)
            return UnprotectText(database.childText(u"Whole")).value_or(QString());
    }
    return {};
}

QString KeepPassword(const QString& connection)
{
    const QString open = CDataInstanceMgr::WithoutPassword(connection);
    XmlElement kept = readKept();
    if (open == connection || wholeOf(kept, open) == connection)
        return open;
    QString error = u"there is no key"_s;
    const auto whole = ProtectText(connection);
    if (whole) {
        std::erase_if(kept.children, [&open](const XmlElement& database) {
            return database.childText(u"Connection") == open;
        });
        XmlElement& database = kept.add(u"Database"_s);
        database.add(u"Connection"_s, open);
        database.add(u"Whole"_s, *whole);
    }
    if (!whole || !writeFile(keptFile(), writeXml(kept), &error))
        CLogCenter::GetInstance().WriteLog(u"The password of %1 can't be kept: %2"_s.arg(open, error));
    return open;
}

QString WithKeptPassword(const QString& connection)
{
    const QString whole = wholeOf(readKept(), connection);
    return whole.isEmpty() ? connection : whole;
}
