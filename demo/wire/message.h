#pragma once

#include <optional>

#include <QDateTime>
#include <QHash>
#include <QList>
#include <QString>

namespace demo {

/// Names and values of a query, a form or a document, in order.
class Values
{
public:
    /// "name=value&name=value"
    static Values fromQuery(const QByteArray& query);
    /// Texts of the elements and attributes of a document, by their own names.
    static Values fromDocument(const QByteArray& document);

    QString operator[](QByteArrayView name) const;
    int number(QByteArrayView name) const { return (*this)[name].toInt(); }
    QStringList all(QByteArrayView name) const;
    Values withLowerCaseNames() const;

private:
    QList<std::pair<QByteArray, QString>> values;
};

/// A message as it came: the platform's requests, SIP and HTTP are all alike so far.
struct Message
{
    QByteArray bytes; ///< the whole of it
    QList<QByteArray> firstLine;
    QHash<QByteArray, QByteArray> headers; ///< by lower-case name
    QByteArray body;

    bool isAnswer() const { return firstLine.first().contains('/'); }
    /// Path of a request without its slash.
    QByteArray command() const { return target().first; }
    /// From the query, the form or the document.
    Values values() const;

private:
    std::pair<QByteArray, QByteArray> target() const;
};

/// Cuts what arrives on a connection into messages.
class MessageReader
{
public:
    void add(const QByteArray& bytes) { waiting += bytes; }
    std::optional<Message> next();
    /// The connection carries something else.
    bool isBroken() const { return broken; }

private:
    QByteArray waiting;
    bool broken = false;
};

/// Writes the documents that the platform sends.
class XmlText
{
public:
    XmlText& open(QByteArrayView name);
    XmlText& close(QByteArrayView name);
    XmlText& element(QByteArrayView name, const QString& text);
    XmlText& element(QByteArrayView name, qint64 number);
    XmlText& element(QByteArrayView name, double number, int decimals);
    XmlText& raw(const QByteArray& ready);

    const QByteArray& text() const { return written; }

    static QByteArray escaped(const QString& text);
    /// With the XML declaration in front.
    static QByteArray document(const QByteArray& content);

private:
    QByteArray written;
};

/// The platform's calendar time: UTC+8, "2026-03-01 07:30:00".
QString platformTime(const QDateTime& moment);

/// The same in requests about recordings, "2026-03-01:07-30-00", and seconds since 1970; 0 when it is none.
QString toRequestTime(qint64 seconds);
qint64 fromRequestTime(const QString& text);

} // namespace demo
