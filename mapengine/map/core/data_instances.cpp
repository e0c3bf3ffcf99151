#include "mapengine/map/core/data_instances.h"

#include <QRegularExpression>
#include <QStringList>

using namespace Qt::StringLiterals;

CDataInstanceMgr& CDataInstanceMgr::GetDataInstanceMgr()
{
    static CDataInstanceMgr manager;
    return manager;
}

void CDataInstanceMgr::SetName(const QString& connection, const QString& name)
{
    const std::lock_guard lock(mutex);
    std::erase_if(connections,
                  [&](const auto& entry) { return entry.first.compare(name, Qt::CaseInsensitive) == 0; });
    connections[name] = connection;
}

QString CDataInstanceMgr::GetConnection(const QString& nameOrPath) const
{
    const std::lock_guard lock(mutex);
    for (const auto& [name, connection] : connections) {
        if (name.compare(nameOrPath, Qt::CaseInsensitive) == 0)
            return connection;
    }
    return nameOrPath;
}

std::map<QString, QString> CDataInstanceMgr::GetDataInstanceMap() const
{
    const std::lock_guard lock(mutex);
    return connections;
}

QString CDataInstanceMgr::WithoutPassword(const QString& connection)
{
    QStringList parts = connection.split(u';');
    parts.removeIf([](const QString& part) {
        return part.section(u'=', 0, 0).trimmed().compare("Pwd"_L1, Qt::CaseInsensitive) == 0;
    });
    // GDAL has texts of its own, "PG:host=... password=..." and "PG:postgresql://user:password@host".
    static const QRegularExpression other(
        u"\\s*\\bpassword\\s*=\\s*('[^']*'|\\S*)|(?<=://)([^/:@]*):[^/@]*(?=@)"_s,
        QRegularExpression::CaseInsensitiveOption);
    return parts.join(u';').replace(other, u"\\2"_s);
}
