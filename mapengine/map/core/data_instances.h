#pragma once

#include <map>
#include <mutex>

#include <QString>

#include "mapengine/map/export.h"

/// Names for connections to databases, by which documents and layers refer to them: wherever a dataset is
/// asked for, a name does in place of the connection. Any thread may ask.
class MAP_EXPORT CDataInstanceMgr
{
public:
    static CDataInstanceMgr& GetDataInstanceMgr();

    /// Other names that the connection has stay: somebody may use them.
    void SetName(const QString& connection, const QString& name);
    /// The connection of a name, in any case; what is no name is given back.
    QString GetConnection(const QString& nameOrPath) const;
    /// All connections by name. The texts have passwords in them.
    std::map<QString, QString> GetDataInstanceMap() const;
    /// A connection as it may be logged and stored.
    static QString WithoutPassword(const QString& connection);

private:
    mutable std::mutex mutex;
    std::map<QString, QString> connections;
};
