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

static XmlElement* find(XmlElement& kept, const QString& connection)
{
    const auto found = std::ranges::find_if(kept.children, [&](const XmlElement& database) {
        return database.childText(u"Connection") == connection;
    });
    return found == kept.children.end() ? nullptr : &*found;
}

static QString passwordIn(const QString& connection)
{
    for (const QString& part : connection.split(u';')) {
        if (part.section(u'=', 0, 0).trimmed().compare("Pwd"_L1, Qt::CaseInsensitive) == 0)
            return part.section(u'=', 1).trimmed();
    }
    return {};
}

static QString keptPassword(XmlElement& kept, const QString& connection)
{
    const XmlElement* database = find(kept, connection);
    return database ? UnprotectText(database->childText(u"Password")).value_or(QString()) : QString();
}

QString KeepPassword(const QString& connection)
{
    const QString open = CDataInstanceMgr::WithoutPassword(connection), password = passwordIn(connection);
    XmlElement kept = readKept();
    if (password.isEmpty() || password == keptPassword(kept, open))
        return open;
    const auto text = ProtectText(password);
    if (text) {
        XmlElement* database = find(kept, open);
        if (!database) {
            database = &kept.add(u"Database"_s);
            database->add(u"Connection"_s, open);
            database->add(u"Password"_s);
        }
        database->child(u"Password")->text = *text;
    }
    QString error;
    if (!text || !writeFile(keptFile(), writeXml(kept), &error))
        CLogCenter::GetInstance().WriteLog(u"The password of %1 can't be kept: %2"_s.arg(open, error));
    return open;
}

QString WithKeptPassword(const QString& connection)
{
    if (!passwordIn(connection).isEmpty())
        return connection;
    XmlElement kept = readKept();
    const QString password = keptPassword(kept, connection);
    return password.isEmpty() ? connection : connection + ";Pwd="_L1 + password;
}
