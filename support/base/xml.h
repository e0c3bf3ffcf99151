#pragma once

#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include <QByteArray>
#include <QString>

#include "support/base/export.h"

/// An XML element with everything below it, in document order.
struct BASE_EXPORT XmlElement
{
    QString name;
    QString text; ///< its own character data, without that of its children
    std::vector<std::pair<QString, QString>> attributes;
    std::vector<XmlElement> children;

    /// Attribute by name; empty when there is none.
    QString attribute(QStringView name) const;
    void setAttribute(const QString& name, const QString& value);

    /// First child of a name; null when there is none.
    const XmlElement* child(QStringView name) const;
    XmlElement* child(QStringView name);
    /// First element of a name anywhere below, or this one; null when there is none.
    const XmlElement* find(QStringView name) const;
    XmlElement* find(QStringView name);
    /// Text of a child; empty when there is none.
    QString childText(QStringView name) const;

    /// Adds a child and returns it; valid until the next one is added.
    XmlElement& add(const QString& name, const QString& text = {});
};

/// Reads a document piece by piece, for those too large to be held as elements. What parseXml refuses, it
/// refuses too. Names and texts are UTF-8; names stay valid, texts until the next call.
class BASE_EXPORT XmlReader
{
public:
    /// The document must stay as long as the reader.
    explicit XmlReader(const QByteArray& document);
    ~XmlReader();
    XmlReader(const XmlReader&) = delete;
    XmlReader& operator=(const XmlReader&) = delete;

    enum Piece
    {
        Start,
        Text,
        End,
        Finished ///< or failed
    };
    Piece next();

    QByteArrayView name() const; ///< of a Start
    QByteArrayView text() const; ///< of a Text
    std::vector<std::pair<QString, QString>> attributes() const;

    /// After a Start: moves to the element's End and returns its own text, without that of its children.
    QByteArrayView readText();
    /// After a Start: moves to the element's End.
    void skip();

    const QString& error() const { return message; } ///< what and where; empty when all is well

private:
    void fail(const QString& what, int line);

    struct Parser;
    const std::unique_ptr<Parser> parser;
    QByteArray buffer;
    QString message;
};

/// Parses a document in its declared encoding (UTF-8 without one) and returns its root. Documents nested
/// deeper than 100, with tags of more than 8 KB or with entities of their own are refused. On failure error
/// says what and where.
BASE_EXPORT std::optional<XmlElement> parseXml(const QByteArray& document, QString* error = nullptr);

/// The whole document in UTF-8, indented: for files.
BASE_EXPORT QByteArray writeXml(const XmlElement& root);
/// The same without a blank or line feed of its own: for servers and devices, which take only so many bytes.
BASE_EXPORT QByteArray writeXmlMessage(const XmlElement& root);
