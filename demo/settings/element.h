#pragma once

#include <vector>

#include <QByteArray>
#include <QString>

namespace demo {

/// An element of a document whose order and depth matter.
struct Element
{
    QByteArray name;
    QString text;
    std::vector<std::pair<QByteArray, QString>> attributes;
    std::vector<Element> children;

    QString attribute(QByteArrayView wanted) const;
    /// The document's outermost element; without a name when it is no document.
    static Element fromDocument(const QByteArray& document);
    /// The pairs of a form, as children.
    static Element fromForm(const QByteArray& form);
};

} // namespace demo
