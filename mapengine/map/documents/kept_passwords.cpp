/*
 * Keeps connections with their passwords, protected, in one XML file of the settings folder, and
 * finds the whole connection again from the one without a password. That shorter text is the key
 * of an entry in both directions. Each write replaces the whole file, so the old list is read
 * first.
 */
#include "mapengine/map/documents/kept_passwords.h"

#include <QFile>

#include "mapengine/map/core/data_instances.h"
#include "support/base/files.h"
#include "support/base/protected_text.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

static QString keptFile()
{
    return Folders::settings() + "/databases.xml"_L1;
}

/// Nothing when they are there, but can't be read: writing others would lose them.
static std::optional<XmlElement> readKept()
{
    const auto content = readFile(keptFile());
    if (!content && QFile::exists(keptFile()))
        return {};
    // Text that can't be parsed goes to putAside, and the list starts empty, as it does without a
    // file.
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
    if (open == connection)
        return {};
    auto kept = readKept();
    // This very password is kept already, so the file isn't written again.
    if (kept && wholeOf(*kept, open) == connection)
        return {};
    QString error = kept ? u"there is no key"_s : u"%1 can't be read"_s.arg(keptFile());
    const auto whole = kept ? ProtectText(connection) : std::nullopt;
    if (whole) {
        // Takes out the old entry first, so a changed password leaves one entry for the
        // connection.
        std::erase_if(kept->children, [&open](const XmlElement& database) {
            return database.childText(u"Connection") == open;
        });
        XmlElement& database = kept->add(u"Database"_s);
        database.add(u"Connection"_s, open);
        database.add(u"Whole"_s, *whole);
    }
    if (whole && writeFile(keptFile(), writeXml(*kept), &error))
        return {};
    return u"the password of %1 can't be kept: %2"_s.arg(open, error);
}

QString WithKeptPassword(const QString& connection)
{
    for (const auto& [name, known] : CDataInstanceMgr::GetDataInstanceMgr().GetDataInstanceMap()) {
        // A known connection equal to the given one would add no password, so the search goes on
        // to the file.
        if (known != connection && CDataInstanceMgr::WithoutPassword(known) == connection)
            return known;
    }
    const auto kept = readKept();
    const QString whole = kept ? wholeOf(*kept, connection) : QString();
    return whole.isEmpty() ? connection : whole;
}
