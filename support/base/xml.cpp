#include "support/base/xml.h"

#include <algorithm>

#include <libxml/xmlreader.h>
#include <QRegularExpression>
#include <QXmlStreamWriter>

#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int deepestNesting = 100;

/// Many small elements take a hundred times their length in memory.
constexpr int mostElements = 2'000'000;

/// The platform's older files declare its Chinese code page, and hold characters that a strict reader
/// refuses.
bool isChinese(const QByteArray& document)
{
    static const QRegularExpression declaration(
        u"^\\s*<\\?xml[^>]*encoding\\s*=\\s*[\"'](gb2312|gbk|gb18030)"_s,
        QRegularExpression::CaseInsensitiveOption);
    return declaration.match(QString::fromLatin1(document.first(std::min<qsizetype>(document.size(), 200))))
        .hasMatch();
}

QByteArrayView view(const xmlChar* text)
{
    return reinterpret_cast<const char*>(text);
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

struct XmlReader::Parser
{
    QByteArray converted;
    xmlTextReaderPtr reader = nullptr;
    bool endIsNext = false; ///< the element that has just started is <empty/>
};

XmlReader::XmlReader(const QByteArray& document) : parser(std::make_unique<Parser>())
{
    [[maybe_unused]] static const bool ready = (xmlInitParser(), true);
    const bool chinese = isChinese(document);
    if (chinese)
        parser->converted = fromGbk(document).toUtf8();
    const QByteArray& source = chinese ? parser->converted : document;
    if (source.size() <= std::numeric_limits<int>::max())
        parser->reader = xmlReaderForMemory(source.constData(), int(source.size()), nullptr,
                                            chinese ? "UTF-8" : nullptr, XML_PARSE_NONET);
    if (!parser->reader) {
        fail(u"no document"_s, 1);
        return;
    }
    xmlTextReaderSetStructuredErrorHandler(
        parser->reader,
        [](void* reader, xmlErrorPtr error) {
            if (error->level >= XML_ERR_ERROR)
                static_cast<XmlReader*>(reader)->fail(QString::fromUtf8(error->message).trimmed(),
                                                      error->line);
        },
        this);
}

XmlReader::~XmlReader()
{
    xmlFreeTextReader(parser->reader);
}

void XmlReader::fail(const QString& what, int line)
{
    if (message.isEmpty())
        message = u"%1 (line %2)"_s.arg(what).arg(line);
}

XmlReader::Piece XmlReader::next()
{
    if (std::exchange(parser->endIsNext, false))
        return End;
    while (message.isEmpty()) {
        const int result = xmlTextReaderRead(parser->reader);
        if (result < 0)
            fail(u"no XML"_s, xmlTextReaderGetParserLineNumber(parser->reader));
        if (result != 1 || !message.isEmpty())
            break;
        switch (xmlTextReaderNodeType(parser->reader)) {
        case XML_READER_TYPE_ELEMENT:
            if (xmlTextReaderDepth(parser->reader) >= deepestNesting) {
                fail(u"nested too deep"_s, xmlTextReaderGetParserLineNumber(parser->reader));
                return Finished;
            }
            parser->endIsNext = xmlTextReaderIsEmptyElement(parser->reader) == 1;
            return Start;
        case XML_READER_TYPE_END_ELEMENT:
            return End;
        case XML_READER_TYPE_TEXT:
        case XML_READER_TYPE_CDATA:
        case XML_READER_TYPE_WHITESPACE:
        case XML_READER_TYPE_SIGNIFICANT_WHITESPACE:
            return Text;
        default:
            break;
        }
    }
    return Finished;
}

QByteArrayView XmlReader::name() const
{
    return view(xmlTextReaderConstName(parser->reader));
}

QByteArrayView XmlReader::text() const
{
    return view(xmlTextReaderConstValue(parser->reader));
}

std::vector<std::pair<QString, QString>> XmlReader::attributes() const
{
    std::vector<std::pair<QString, QString>> all;
    while (xmlTextReaderMoveToNextAttribute(parser->reader) == 1)
        all.emplace_back(QString::fromUtf8(name()), QString::fromUtf8(text()));
    xmlTextReaderMoveToElement(parser->reader);
    return all;
}

QByteArrayView XmlReader::readText()
{
    buffer.resize(0);
    for (Piece piece = next(); piece != End && piece != Finished; piece = next()) {
        if (piece == Text)
            buffer.append(text());
        else
            skip();
    }
    return buffer;
}

void XmlReader::skip()
{
    for (int open = 1; open > 0;) {
        const Piece piece = next();
        if (piece == Finished)
            return;
        open += piece == Start ? 1 : piece == End ? -1 : 0;
    }
}

std::optional<XmlElement> parseXml(const QByteArray& document, QString* error)
{
    XmlReader reader(document);
    XmlElement above; // holds the root as its only child
    std::vector<XmlElement*> open{&above};
    int count = 0;
    bool tooMany = false;
    for (auto piece = reader.next(); piece != XmlReader::Finished && !tooMany; piece = reader.next()) {
        if (piece == XmlReader::Start) {
            XmlElement& element = open.back()->add(QString::fromUtf8(reader.name()));
            element.attributes = reader.attributes();
            open.push_back(&element);
            tooMany = ++count > mostElements;
        } else if (piece == XmlReader::Text) {
            open.back()->text += QString::fromUtf8(reader.text());
        } else {
            // Blanks that only indent the children are no text.
            if (!open.back()->children.empty() && open.back()->text.trimmed().isEmpty())
                open.back()->text.clear();
            open.pop_back();
        }
    }
    if (tooMany || !reader.error().isEmpty()) {
        if (error)
            *error = tooMany ? u"too many elements"_s : reader.error();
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
