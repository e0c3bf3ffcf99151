#include "demo/wire/message.h"

#include <QUrl>
#include <QXmlStreamReader>

namespace demo {

std::optional<Message> MessageReader::next()
{
    constexpr qsizetype largestHeader = 64 << 10;
    constexpr qsizetype largestBody = 64 << 20;

    const qsizetype headerEnd = waiting.indexOf("\r\n\r\n");
    if (headerEnd < 0 || headerEnd > largestHeader) {
        broken = broken || waiting.size() > largestHeader;
        return {};
    }
    Message message;
    const QList<QByteArray> lines = waiting.first(headerEnd).split('\n');
    message.firstLine = lines.first().trimmed().split(' ');
    for (const QByteArray& line : lines.sliced(1)) {
        const qsizetype colon = line.indexOf(':');
        if (colon > 0)
            message.headers[line.first(colon).trimmed().toLower()] = line.sliced(colon + 1).trimmed();
    }
    const qsizetype bodyStart = headerEnd + 4;
    const qsizetype bodyLength = message.headers.value("content-length").toLongLong();
    if (bodyLength < 0 || bodyLength > largestBody)
        broken = true;
    if (broken || waiting.size() - bodyStart < bodyLength)
        return {};
    message.body = waiting.sliced(bodyStart, bodyLength);
    message.bytes = waiting.first(bodyStart + bodyLength);
    waiting.remove(0, bodyStart + bodyLength);
    return message;
}

std::pair<QByteArray, QByteArray> Message::target() const
{
    const QByteArray text = firstLine.value(1).mid(1);
    const qsizetype question = text.indexOf('?');
    return question < 0 ? std::pair(text, QByteArray())
                        : std::pair(text.first(question), text.sliced(question + 1));
}

Values Message::values() const
{
    if (const QByteArray query = target().second; !query.isEmpty())
        return Values::fromQuery(query);
    return body.startsWith('<') ? Values::fromDocument(body) : Values::fromQuery(body);
}

Values Values::fromQuery(const QByteArray& query)
{
    Values result;
    for (const QByteArray& pair : query.split('&')) {
        const qsizetype equals = pair.indexOf('=');
        if (equals > 0)
            result.values.append({pair.first(equals), QString::fromUtf8(QByteArray::fromPercentEncoding(
                                                          pair.sliced(equals + 1)))});
    }
    return result;
}

Values Values::fromDocument(const QByteArray& document)
{
    Values result;
    QXmlStreamReader reader(document);
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
        case QXmlStreamReader::StartElement:
            for (const QXmlStreamAttribute& attribute : reader.attributes())
                result.values.append({attribute.name().toUtf8(), attribute.value().toString()});
            result.values.append({reader.name().toUtf8(), {}});
            break;
        case QXmlStreamReader::Characters:
            if (!reader.isWhitespace() && !result.values.isEmpty())
                result.values.last().second += reader.text();
            break;
        default:
            break;
        }
    }
    return result;
}

QString Values::operator[](QByteArrayView name) const
{
    for (const auto& [key, value] : values) {
        if (key == name)
            return value;
    }
    return {};
}

QStringList Values::all(QByteArrayView name) const
{
    QStringList result;
    for (const auto& [key, value] : values) {
        if (key == name)
            result.append(value);
    }
    return result;
}

Values Values::withLowerCaseNames() const
{
    Values result = *this;
    for (auto& [key, value] : result.values)
        key = key.toLower();
    return result;
}

XmlText& XmlText::open(QByteArrayView name)
{
    written.append('<').append(name).append('>');
    return *this;
}

XmlText& XmlText::close(QByteArrayView name)
{
    written.append("</").append(name).append('>');
    return *this;
}

XmlText& XmlText::element(QByteArrayView name, const QString& text)
{
    return open(name).raw(escaped(text)).close(name);
}

XmlText& XmlText::element(QByteArrayView name, qint64 number)
{
    return open(name).raw(QByteArray::number(number)).close(name);
}

XmlText& XmlText::element(QByteArrayView name, double number, int decimals)
{
    return open(name).raw(QByteArray::number(number, 'f', decimals)).close(name);
}

XmlText& XmlText::raw(const QByteArray& ready)
{
    written.append(ready);
    return *this;
}

QByteArray XmlText::escaped(const QString& text)
{
    QByteArray result = text.toUtf8();
    for (const auto& [character, entity] :
         {std::pair('&', "&amp;"), {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {'\r', "&#13;"}}) {
        if (result.contains(character))
            result.replace(character, entity);
    }
    return result;
}

QByteArray XmlText::document(const QByteArray& content)
{
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>" + content;
}

QString platformTime(const QDateTime& moment)
{
    return moment.toOffsetFromUtc(8 * 3600).toString(QStringLiteral("yyyy-MM-dd HH:mm:ss"));
}

QString toRequestTime(qint64 seconds)
{
    return QDateTime::fromSecsSinceEpoch(seconds, Qt::OffsetFromUTC, 8 * 3600)
        .toString(QStringLiteral("yyyy-MM-dd:HH-mm-ss"));
}

qint64 fromRequestTime(const QString& text)
{
    QDateTime time = QDateTime::fromString(text, QStringLiteral("yyyy-MM-dd:HH-mm-ss"));
    time.setOffsetFromUtc(8 * 3600);
    return time.isValid() ? time.toSecsSinceEpoch() : 0;
}

} // namespace demo
