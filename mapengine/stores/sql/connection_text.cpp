#include "mapengine/stores/sql/connection_text.h"

#include <QStringList>

#include "mapengine/map/core/data_instances.h"

using namespace Qt::StringLiterals;

QString ConnectionText::Get(const QString& key) const
{
    QString value;
    for (const QString& part : text.split(u';')) {
        const qsizetype equals = part.indexOf(u'=');
        if (equals >= 0 && part.left(equals).trimmed().compare(key, Qt::CaseInsensitive) == 0)
            value = part.sliced(equals + 1).trimmed();
    }
    return value;
}

QString ConnectionText::WithoutPassword() const
{
    return CDataInstanceMgr::WithoutPassword(text);
}
