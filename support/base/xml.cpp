#include "support/base/xml.h"

#include <algorithm>

#include <QRegularExpression>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int deepestNesting = 100;

/// The stream reader knows the Unicode encodings; the platform's older files declare its Chinese code page.
void feed(QXmlStreamReader& reader, const QByteArray& document)
{
    static const QRegularExpression chinese(u"^\\s*<\\?xml[^>]*encoding\\s*=\\s*[\"'](gb2312|gbk|gb18030)"_s,
                                            QRegularExpression::CaseInsensitiveOption);
    if (chinese.match(QString::fromLatin1(document.first(std::min<qsizetype>(document.size(), 200))))
            .hasMatch())
        reader.addData(fromGbk(document));
    else
        reader.addData(document);
}

void write(QXmlStreamWriter& writer, const XmlElement& element)
{
    writer.writeStartElement(element.name);
    for (const auto& [name, value] : element.attributes)
        writer.writeAttribute(name, value);
    if (!element.text.isEmpty())
        writer.writeCharacters(element.text);
    for (const XmlElement& child : element.children)
        write(writer, child);
    writer.writeEndElement();
}
} // namespace

QString XmlElement::attribute(QStringView wanted) const
{
    const auto found = std::ranges::find(attributes, wanted, &std::pair<QString, QString>::first);
    return found == attributes.end() ? QString() : found->second;
}

void XmlElement::setAttribute(const QString& changed, const QString& value)
{
    const auto found = std::ranges::find(attributes, changed, &std::pair<QString, QString>::first);
    if (found == attributes.end())
        attributes.emplace_back(changed, value);
    else
        found->second = value;
}

const XmlElement* XmlElement::child(QStringView wanted) const
{
    const auto found = std::ranges::find(children, wanted, &XmlElement::name);
    return found == children.end() ? nullptr : &*found;
}

XmlElement* XmlElement::child(QStringView wanted)
{
    return const_cast<XmlElement*>(std::as_const(*this).child(wanted));
}

const XmlElement* XmlElement::find(QStringView wanted) const
{
    if (name == wanted)
        return this;
    for (const XmlElement& element : children) {
        if (const XmlElement* found = element.find(wanted))
            return found;
    }
    return nullptr;
}

XmlElement* XmlElement::find(QStringView wanted)
{
    return const_cast<XmlElement*>(std::as_const(*this).find(wanted));
}

QString XmlElement::childText(QStringView wanted) const
{
    const XmlElement* found = child(wanted);
    return found ? found->text : QString();
}

XmlElement& XmlElement::add(const QString& childName, const QString& childText)
{
    return children.emplace_back(XmlElement{childName, childText, {}, {}});
}

std::optional<XmlElement> parseXml(const QByteArray& document, QString* error)
{
    QXmlStreamReader reader;
    feed(reader, document);
    XmlElement above; // holds the root as its only child
    std::vector<XmlElement*> open{&above};
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
        case QXmlStreamReader::StartElement: {
            if (open.size() > deepestNesting) {
                reader.raiseError(u"nested too deep"_s);
                break;
            }
            XmlElement& element = open.back()->add(reader.qualifiedName().toString());
            for (const QXmlStreamAttribute& attribute : reader.attributes())
                element.attributes.emplace_back(attribute.qualifiedName().toString(),
                                                attribute.value().toString());
            open.push_back(&element);
            break;
        }
        case QXmlStreamReader::EndElement:
            // Blanks that only indent the children are no text.
            if (!open.back()->children.empty() && open.back()->text.trimmed().isEmpty())
                open.back()->text.clear();
            open.pop_back();
            break;
        case QXmlStreamReader::Characters:
            open.back()->text += reader.text();
            break;
        default:
            break;
        }
    }
    if (reader.hasError()) {
        if (error)
            *error = u"%1 (line %2)"_s.arg(reader.errorString()).arg(reader.lineNumber());
        return std::nullopt;
    }
    return std::move(above.children.front());
}

QByteArray writeXml(const XmlElement& root)
{
    QByteArray document;
    QXmlStreamWriter writer(&document);
    writer.setAutoFormatting(true);
    writer.writeStartDocument();
    write(writer, root);
    writer.writeEndDocument();
    return document;
}
