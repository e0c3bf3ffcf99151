#include "support/base/xml.h"

#include <algorithm>

#include <libxml/xmlreader.h>
#include <QRegularExpression>
#include <QStringConverter>
#include <QXmlStreamWriter>

#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int deepestNesting = 100;

/// Many small elements take a hundred times their length in memory; attributes count, too.
constexpr size_t mostElements = 1'000'000;

/// The time for a tag grows with the square of its length.
constexpr qsizetype longestTag = 8 << 10;

/// In lower case; empty when the document declares none.
QString declaredEncoding(const QByteArray& document)
{
    static const QRegularExpression declaration(u"^\\s*<\\?xml[^>]*encoding\\s*=\\s*[\"']([^\"']*)"_s);
    const QByteArray beginning = document.first(std::min<qsizetype>(document.size(), 200));
    return declaration.match(QString::fromLatin1(beginning)).captured(1).toLower();
}

/// Whether every byte of a tag's ASCII characters stands for itself, so that refusal() sees all tags.
bool isLikeAscii(const QString& encoding)
{
    static const QRegularExpression known(u"^(|utf-?8|us-ascii|ascii|iso-8859-\\d+|windows-125\\d)$"_s);
    return known.match(encoding).hasMatch();
}

/// What would take the parser far more time or memory than the document's size lets expect; empty when
/// nothing does.
QString refusal(QByteArrayView document)
{
    for (qsizetype tag = document.indexOf('<'); tag >= 0; tag = document.indexOf('<', tag + 1)) {
        const QByteArrayView rest = document.sliced(tag + 1);
        if (rest.startsWith("!ENTITY"))
            return u"declares entities"_s;
        if (rest.startsWith('!') || rest.startsWith('?'))
            continue;
        char quote = 0;
        qsizetype length = 0;
        for (const char byte : rest) {
            if (byte == '<' || (byte == '>' && !quote))
                break;
            if (++length > longestTag)
                return u"a tag is too long"_s;
            if (quote ? byte == quote : byte == '"' || byte == '\'')
                quote = quote ? 0 : byte;
        }
    }
    return {};
}

QByteArrayView view(const xmlChar* text)
{
    return reinterpret_cast<const char*>(text);
}

/// Without the characters that no document can hold: they would make it unreadable.
QString writable(const QString& text)
{
    if (std::ranges::all_of(text,
                            [](QChar character) { return character >= u' ' && character < QChar(0xd800); }))
        return text;
    QString kept;
    kept.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar character = text[i];
        if (character.isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate()) {
            kept += character;
            kept += text[++i];
        } else if (!character.isSurrogate() && character < QChar(0xfffe) &&
                   (character >= u' ' || character == u'\t' || character == u'\n' || character == u'\r')) {
            kept += character;
        }
    }
    return kept;
}

void write(QXmlStreamWriter& writer, const XmlElement& element)
{
    writer.writeStartElement(element.name);
    for (const auto& [name, value] : element.attributes)
        writer.writeAttribute(name, writable(value));
    if (!element.text.isEmpty())
        writer.writeCharacters(writable(element.text));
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
    const QString encoding = declaredEncoding(document);
    const auto unicode = QStringConverter::encodingForData(document, u'<').value_or(QStringConverter::Utf8);
    // The platform's older files hold characters that a strict reader of their code page refuses.
    const bool isChinese = encoding.startsWith("gb"_L1);
    if (isChinese)
        parser->converted = fromGbk(document).toUtf8();
    else if (unicode != QStringConverter::Utf8)
        parser->converted = QString(QStringDecoder(unicode).decode(document)).toUtf8();
    const bool isConverted = !parser->converted.isEmpty();
    const QByteArray& source = isConverted ? parser->converted : document;
    const QString refused = isConverted || isLikeAscii(encoding) ? refusal(source) : u"unknown encoding"_s;
    if (refused.isEmpty() && source.size() <= std::numeric_limits<int>::max())
        parser->reader = xmlReaderForMemory(
            source.constData(), int(source.size()), nullptr, isConverted ? "UTF-8" : nullptr,
            XML_PARSE_NONET | (isConverted ? XML_PARSE_IGNORE_ENC : 0)); // it still declares its old one
    if (!parser->reader) {
        fail(refused.isEmpty() ? u"no document"_s : refused, 1);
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
    size_t count = 0;
    bool tooMany = false;
    for (auto piece = reader.next(); piece != XmlReader::Finished && !tooMany; piece = reader.next()) {
        if (piece == XmlReader::Start) {
            XmlElement& element = open.back()->add(QString::fromUtf8(reader.name()));
            element.attributes = reader.attributes();
            open.push_back(&element);
            count += 1 + element.attributes.size();
            tooMany = count > mostElements;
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
    return document.replace('\r', "&#13;"); // else it would be read as a line feed, or not at all
}

QByteArray writeXmlMessage(const XmlElement& root)
{
    QByteArray document;
    QXmlStreamWriter writer(&document);
    writer.writeStartDocument();
    write(writer, root); // and no end of the document, which would add a line feed
    return document;
}
