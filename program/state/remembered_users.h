#pragma once

#include <vector>

#include <QString>

struct XmlElement;

/// A login that the operator let the program remember.
struct USER_INFO
{
    QString server; ///< as typed
    int port = 0;
    QString userName;
    QString password;
    QString protectedPassCode; ///< as stored; kept for as long as it cannot be read here
};

/// The remembered logins, in the order in which they were first remembered. Every change is saved at once;
/// false means that it could not be, and then holds only until the program ends.
class RememberedUsers
{
public:
    /// False when nothing was remembered yet.
    bool ReadUserFile();

    const std::vector<USER_INFO>& entries() const { return users; }
    /// The last login; null when there is none.
    const USER_INFO* current() const;

    /// After a login: adds it, or takes its new password, and makes it the current one.
    bool remember(const QString& server, int port, const QString& userName, const QString& password);
    bool DeleteRememberedServer(const QString& server);
    bool DeleteRememberedUser(const QString& server, int port, const QString& userName);

    /// Takes over what older settings remembered, unless there is a newer file, and blanks the readable
    /// passwords there. True when the settings were changed and must be saved.
    static bool ConvertOldUserList(XmlElement& sysConfig);

private:
    bool WriteUserFile() const;

    std::vector<USER_INFO> users;
    int currentIndex = -1;
};
