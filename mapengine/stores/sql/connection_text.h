#pragma once

#include <QString>

/// "NetData=PostGis;Server=...;Port=...;Database=...;Uid=...;Pwd=...", which names a database to connect to. Keys
/// are found in any case; what isn't there is empty.
class ConnectionText
{
public:
    explicit ConnectionText(const QString& text) : text(text) {}

    static bool IsOne(const QString& path) { return path.startsWith(QStringLiteral("NetData="), Qt::CaseInsensitive); }
    /// The kind of database, "PostGis" say.
    bool IsFor(const QString& kind) const { return text.sliced(8).startsWith(kind, Qt::CaseInsensitive); }
    /// Whole, whatever it contains but semicolons.
    QString Get(const QString& key) const;
    /// For logs and documents.
    QString WithoutPassword() const;

private:
    QString text;
};
