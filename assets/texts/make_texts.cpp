// Makes the Chinese and the English file of a table of texts (program.tsv says how to write one) and refuses
// a faulty table: make_texts TABLE CHINESE ENGLISH

#include <cstdio>

#include <QRegularExpression>
#include <QSet>

#include "support/base/files.h"
#include "support/base/text.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {

/// What is wrong with the two forms of a text; empty when nothing is.
QString fault(const QString& chinese, const QString& english)
{
    // Matches a comma, digits and a semicolon, so "a,80;b,120;" counts as two columns. Being
    // static, it is compiled once for the whole table.
    static const QRegularExpression column(u",\\d+;"_s);
    if (chinese.isEmpty() != english.isEmpty())
        return u"one language has no text"_s;
    // The check sees the table's own writing, where ␣ still stands for a no-break space. It is no
    // blank to simplified(), so a wanted blank at an end passes here and becomes a real one in
    // add().
    if (chinese.simplified() != chinese || english.simplified() != english)
        return u"blanks at an end or in a row are lost when the text is read"_s;
    if (placeholders(chinese) != placeholders(english))
        return u"the placeholders differ"_s;
    if (chinese.count(column) != english.count(column))
        return u"the numbers of columns differ"_s;
    return {};
}

/// The key is a text's number or a status code.
void add(XmlElement& file, const QString& key, QString text)
{
    text.replace(u'␣', QChar(QChar::Nbsp));
    if (key.startsWith("0x"_L1)) {
        XmlElement& error = file.add(u"error"_s);
        error.setAttribute(u"value"_s, key);
        error.setAttribute(u"desc"_s, text);
    } else {
        file.add(u"string"_s, text).setAttribute(u"id"_s, key);
    }
}

} // namespace

int main(int count, char* arguments[])
{
    // The count includes the program's name, so three arguments make 4. A table that cannot be
    // read ends like a wrong call, with the usage line and 2.
    const auto table = count == 4 ? readFile(QString::fromLocal8Bit(arguments[1])) : std::nullopt;
    if (!table) {
        std::fputs("make_texts TABLE CHINESE ENGLISH\n", stderr);
        return 2;
    }

    XmlElement chinese{u"StringTable"_s, {}, {}, {}};
    XmlElement english = chinese;
    QSet<QString> keys;
    bool faulty = false;
    // The highest number written so far; -1 lets the first text be number 0.
    int line = 0, last = -1;
    for (const QString& row : QString::fromUtf8(*table).split(u'\n')) {
        ++line;
        // Skipped rows have been counted already, so a message names the row's true line in the
        // table.
        if (row.isEmpty() || row.startsWith(u'#'))
            continue;
        const QStringList fields = row.split(u'\t');
        const QString key = fields[0];
        // value() gives an empty text for a missing field. A row with a key alone therefore passes
        // as a text that is empty in both languages, while a row without its English field is
        // refused.
        QString wrong = fault(fields.value(1), fields.value(2));
        if (key.startsWith("0x"_L1)) {
            // Codes may stand in any order, so only the set of keys finds a repeated one. Numbers
            // need no such look, since each must be higher than the last.
            if (keys.contains(key))
                wrong = u"%1 stands here twice"_s.arg(key);
        } else if (const int number = key.toInt(); key == QString::number(number) && number > last) {
            // Readers count the texts.
            for (++last; last < number; ++last) {
                // Fills a gap with empty texts, so that a text's place equals its number. After 4,
                // a row with 7 adds 5 and 6 and leaves last at 7; a row with 5 adds nothing here
                // and leaves last at 5.
                add(chinese, QString::number(last), {});
                add(english, QString::number(last), {});
            }
        } else {
            // Also reached by keys that do not come back unchanged from a number, such as "007" or
            // a word. The last number stays as it was, so the next row is measured against the
            // last accepted one.
            wrong = u"%1 is no higher number"_s.arg(key);
        }
        if (!wrong.isEmpty())
            std::fprintf(stderr, "%s:%d: %s\n", arguments[1], line, qPrintable(wrong));
        // Reading goes on after a fault, so one run names the faulty rows of the whole table.
        // Refused rows are added below as well, but then neither file is written.
        faulty |= !wrong.isEmpty();
        keys.insert(key);
        add(chinese, key, fields.value(1));
        add(english, key, fields.value(2));
    }
    if (faulty)
        return 1;

    QString error;
    // The English file is tried only once the Chinese one is written, so error tells of the first
    // failure.
    if (writeFile(QString::fromLocal8Bit(arguments[2]), writeXml(chinese), &error) &&
        writeFile(QString::fromLocal8Bit(arguments[3]), writeXml(english), &error))
        return 0;
    std::fprintf(stderr, "%s\n", qPrintable(error));
    return 1;
}
