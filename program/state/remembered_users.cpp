#include "program/state/remembered_users.h"

#include <algorithm>

#include <QFile>

#include "support/base/files.h"
#include "support/base/protected_text.h"
#include "support/base/text.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int longestPassword = 32;

QString userFile()
{
    return Folders::settings() + "/user.xml"_L1;
}

/// Undoes the form in which old versions stored passwords: each byte raised by an offset, then all reversed.
QString ShiftText(const QString& text)
{
    constexpr int offset = 10;
    QByteArray bytes = toGbk(text, longestPassword);
    for (char& byte : bytes)
        byte = char(byte - offset);
    std::reverse(bytes.begin(), bytes.end());
    return fromGbk(bytes);
}

QByteArray userDocument(const std::vector<USER_INFO>& users, int currentIndex)
{
    XmlElement root{u"User"_s, {}, {}, {}};
    root.setAttribute(u"count"_s, QString::number(users.size()));
    root.setAttribute(u"cursel"_s, QString::number(currentIndex + 1));
    for (const USER_INFO& user : users) {
        XmlElement& entry = root.add(u"userInfo"_s);
        entry.setAttribute(u"server"_s, user.server);
        entry.setAttribute(u"serverPort"_s, QString::number(user.port));
        entry.setAttribute(u"userName"_s, user.userName);
        entry.setAttribute(u"protectedPassCode"_s, user.protectedPassCode);
    }
    return writeXml(root);
}

/// Protects the password. False when that is not possible: better the one stored before than one in clear.
bool setPassword(USER_INFO& user, const QString& password)
{
    const auto stored = ProtectText(password.left(longestPassword));
    user.password = password;
    if (stored)
        user.protectedPassCode = *stored;
    return stored.has_value();
}
} // namespace

bool RememberedUsers::ReadUserFile()
{
    users.clear();
    currentIndex = -1;
    const auto file = readFile(userFile());
    const auto document = file ? parseXml(*file) : std::nullopt;
    const XmlElement* list = document ? document->find(u"User") : nullptr;
    if (!list) {
        putAside(userFile()); // the next login makes a new one
        return false;
    }

    const qsizetype count = std::clamp(list->attribute(u"count").toInt(), 0, int(list->children.size()));
    bool oldForm = false, allProtected = true;
    for (qsizetype i = 0; i < count; ++i) {
        const XmlElement& entry = list->children[size_t(i)];
        USER_INFO user;
        user.server = entry.attribute(u"server");
        user.port = entry.attribute(u"serverPort").toInt();
        user.userName = entry.attribute(u"userName");
        user.protectedPassCode = entry.attribute(u"protectedPassCode");
        if (!user.protectedPassCode.isEmpty()) {
            user.password = UnprotectText(user.protectedPassCode).value_or(QString());
        } else if (const QString passCode = entry.attribute(u"passCode"); !passCode.isEmpty()) {
            allProtected &= setPassword(user, ShiftText(passCode));
            oldForm = true;
        }
        users.push_back(std::move(user));
    }
    if (const int current = list->attribute(u"cursel").toInt(); current > 0 && current <= count)
        currentIndex = current - 1;
    if (oldForm && allProtected)
        WriteUserFile();
    return true;
}

const USER_INFO* RememberedUsers::current() const
{
    return currentIndex < 0 ? nullptr : &users[size_t(currentIndex)];
}

bool RememberedUsers::remember(const QString& server, int port, const QString& userName,
                               const QString& password)
{
    const auto same = [&](const USER_INFO& user) {
        return user.server == server && user.port == port && user.userName == userName;
    };
    auto user = std::find_if(users.begin(), users.end(), same);
    if (user == users.end())
        user = users.insert(users.end(), USER_INFO{server, port, userName, {}, {}});
    currentIndex = int(user - users.begin());
    const bool isProtected = setPassword(*user, password);
    return WriteUserFile() && isProtected;
}

bool RememberedUsers::DeleteRememberedServer(const QString& server)
{
    std::erase_if(users, [&](const USER_INFO& user) { return user.server == server; });
    currentIndex = int(users.size()) - 1;
    return WriteUserFile();
}

bool RememberedUsers::DeleteRememberedUser(const QString& server, int port, const QString& userName)
{
    std::erase_if(users, [&](const USER_INFO& user) {
        return user.server == server && user.port == port && user.userName == userName;
    });
    currentIndex = int(users.size()) - 1;
    return WriteUserFile();
}

bool RememberedUsers::WriteUserFile() const
{
    return writeFile(userFile(), userDocument(users, currentIndex));
}

bool RememberedUsers::ConvertOldUserList(XmlElement& sysConfig)
{
    XmlElement* oldUsers = sysConfig.find(u"User");
    const XmlElement* oldServers = sysConfig.find(u"Server");
    if (!oldUsers)
        return false;

    if (!QFile::exists(userFile())) {
        if (!oldServers)
            return false;
        std::vector<USER_INFO> users;
        for (const XmlElement& server : oldServers->children) {
            for (const XmlElement& user : oldUsers->children) {
                USER_INFO& entry = users.emplace_back();
                entry.server = server.attribute(u"address");
                entry.port = server.attribute(u"port").toInt();
                entry.userName = user.attribute(u"name");
                if (!setPassword(entry, ShiftText(user.attribute(u"password"))))
                    return false;
            }
        }
        if (!writeFile(userFile(), userDocument(users, 0)))
            return false;
    }

    bool changed = false;
    for (XmlElement& user : oldUsers->children) {
        if (!user.attribute(u"password").isEmpty()) {
            user.setAttribute(u"password"_s, {});
            changed = true;
        }
    }
    return changed;
}
