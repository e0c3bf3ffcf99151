#pragma once

#include <QString>

// Workspaces and documents hold no passwords of databases: the operator's settings keep them, encrypted.
// Other operators need the database's own password file.

/// Keeps the password of a connection, if it has one. Why that failed; nothing when it is kept.
QString KeepPassword(const QString& connection);
/// The connection with the password that the program or its settings know for it, unless it has one.
QString WithKeptPassword(const QString& connection);
