#include "demo/settings/element.h"

#include <QXmlStreamReader>

namespace demo {

namespace {

Element read(QXmlStreamReader& reader)
{
    Element element{reader.name().toUtf8(), {}, {}, {}};
    for (const QXmlStreamAttribute& attribute : reader.attributes())
        element.attributes.emplace_back(attribute.name().toUtf8(), attribute.value().toString());
    while (!reader.atEnd() && reader.readNext() != QXmlStreamReader::EndElement) {
        if (reader.isStartElement())
            element.children.push_back(read(reader));
        else if (reader.isCharacters())
            element.text += reader.text();
    }
    return element;
}

} // namespace

QString Element::attribute(QByteArrayView wanted) const
{
    for (const auto& [key, value] : attributes) {
        if (key == wanted)
            return value;
    }
    return {};
}

Element Element::fromDocument(const QByteArray& document)
{
    QXmlStreamReader reader(document);
    if (!reader.readNextStartElement())
        return {};
    Element root = read(reader);
    return reader.hasError() ? Element() : root;
}

Element Element::fromForm(const QByteArray& form)
{
    Element root;
    for (const QByteArray& pair : form.split('&')) {
        const qsizetype equals = pair.indexOf('=');
        if (equals > 0)
            root.children.push_back(
                {pair.first(equals),
                 QString::fromUtf8(QByteArray::fromPercentEncoding(pair.sliced(equals + 1))),
                 {},
                 {}});
    }
    return root;
}

} // namespace demo
