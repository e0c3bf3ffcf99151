#pragma once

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

/// Parses a document in its declared encoding (UTF-8 without one) and returns its root. Documents nested
/// deeper than 100 are refused; external entities are never read. On failure error says what and where.
BASE_EXPORT std::optional<XmlElement> parseXml(const QByteArray& document, QString* error = nullptr);

/// The whole document in UTF-8, indented.
BASE_EXPORT QByteArray writeXml(const XmlElement& root);
