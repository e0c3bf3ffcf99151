// Makes a symbol library from a readable description; symbols.md explains how it is written.

#include <cstdio>
#include <functional>
#include <map>
#include <optional>
#include <span>

#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QRegularExpression>

#include "support/base/bytes.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;

namespace {

// Thrown by Words::fail from wherever a word does not fit. It ends the whole run: main prints the
// line and the text and returns 1.
struct Mistake
{
    int line;
    QString text;
};

constexpr int textFieldSize = 64; ///< bytes

/// The words of a line, taken one after another.
class Words
{
public:
    Words(const QString& line, int number) : lineNumber(number)
    {
        static const QRegularExpression word(uR"re("([^"]*)"|([^\s"#]+)|(#.*))re"_s);
        // A word is a quoted text without its quotes, a run of other characters, or a comment from
        // # to the end, which is dropped. The line: font "Old Map" # title gives the two words
        // font and Old Map. A # within quotes belongs to the text, and "" is an empty word.
        for (const QRegularExpressionMatch& match : word.globalMatch(line)) {
            if (!match.hasCaptured(3))
                words << (match.hasCaptured(2) ? match.captured(2) : match.captured(1));
        }
    }

    /// The line as it is for one of several scales: "2|4|8" is a value for each. None for a value of "-".
    std::optional<Words> forScale(size_t index, size_t count) const
    {
        Words chosen = *this;
        for (QString& word : chosen.words) {
            // With a single scale the bar has no meaning and the word stays as it is.
            if (count == 1 || !word.contains(u'|'))
                continue;
            const QStringList values = word.split(u'|');
            if (size_t(values.size()) != count)
                fail(u"%1 has not %2 values"_s.arg(word).arg(count));
            // For three scales and index 1, 2|4|8 becomes 4. A "-" drops the whole line for this
            // scale, not just the word.
            word = values[qsizetype(index)];
            if (word == u"-")
                return {};
        }
        return chosen;
    }

    [[noreturn]] void fail(const QString& text) const { throw Mistake{lineNumber, text}; }
    bool atEnd() const { return words.isEmpty(); }
    QString word()
    {
        if (atEnd())
            fail(u"something is missing at the end"_s);
        return words.takeFirst();
    }
    /// Takes the next word if it is this one.
    bool take(QStringView wanted)
    {
        const bool found = !atEnd() && words.first() == wanted;
        if (found)
            words.removeFirst();
        return found;
    }

    /// Runs what belongs to each of the words left; they may stand in any order.
    void options(std::initializer_list<std::pair<QStringView, std::function<void()>>> known)
    {
        while (!atEnd()) {
            const auto found = std::find_if(known.begin(), known.end(), [this](const auto& option) {
                return option.first == words.first();
            });
            if (found == known.end())
                fail(words.first() + u" is unknown here"_s);
            // The keyword goes first, because the function takes its own values from the front of
            // the list. The loop then goes on at the next keyword; one given twice is run twice.
            words.removeFirst();
            found->second();
        }
    }
    void end() { options({}); }

    bool isNumber() const
    {
        bool ok = false;
        if (!atEnd())
            words.first().toDouble(&ok);
        return ok;
    }
    double number()
    {
        const QString text = word();
        bool ok = false;
        const double value = text.toDouble(&ok);
        if (!ok)
            fail(text + u" is not a number"_s);
        return value;
    }
    template <typename Integer>
    Integer integer()
    {
        // Rounds first, then compares as double, because converting a value the type cannot hold
        // is undefined. For uint8_t 254.6 gives 255, while 256 is refused.
        const double value = std::round(number());
        if (value < double(std::numeric_limits<Integer>::min()) ||
            value > double(std::numeric_limits<Integer>::max()))
            fail(u"%1 is out of range"_s.arg(value));
        return Integer(value);
    }
    /// Denominators with "|" between them.
    std::vector<int32_t> scales()
    {
        // The pieces go back to the front of the list, so that integer checks each like any other
        // number: 1000|5000 gives the two scales 1000 and 5000.
        words = word().split(u'|') + words;
        std::vector<int32_t> denominators;
        while (!atEnd())
            denominators.push_back(integer<int32_t>());
        return denominators;
    }
    float millimetres()
    {
        // A number with mm is taken as it is, one without is pixels at 96 to the inch: 2.5mm is
        // 2.5 and 48 is 12.7.
        if (!atEnd() && words.first().endsWith(u"mm")) {
            words.first().chop(2);
            return float(number());
        }
        return float(number() * 25.4 / 96);
    }
    template <typename Integer>
    Integer tenths()
    {
        // The result is put back as a word so that integer rounds it and checks its range. 4
        // pixels are 1.058 mm and give 11; for uint8_t 25.5mm gives 255 and 26mm is refused.
        words.prepend(QString::number(millimetres() * 10));
        return integer<Integer>();
    }
    uint32_t color()
    {
        const QString text = word();
        bool ok = false;
        const uint32_t value = text.toUInt(&ok, 16);
        if (!ok || (text.size() != 6 && text.size() != 8))
            fail(text + u" is not a colour"_s);
        // Six digits get full alpha: ff0000 becomes 0xffff0000. Eight digits carry their own,
        // where 00 means that the colour is not set.
        return text.size() == 6 ? 0xff000000 | value : value;
    }
    /// The place of the next word in a list.
    uint8_t choice(std::initializer_list<QStringView> choices)
    {
        const QString text = word();
        const auto found = std::find(choices.begin(), choices.end(), text);
        if (found == choices.end())
            fail(text + u" is unknown here"_s);
        // Where the position is written to the file, as for the ends of a line, the order of the
        // list is part of the format: there round is 2.
        return uint8_t(found - choices.begin());
    }

private:
    QStringList words;
    int lineNumber;
};

/// A line with those that belong to it.
struct Block
{
    Words head;
    std::vector<Words> parts;
};

/// The next word as a text field.
void writeText(ByteWriter& out, Words& words)
{
    const QString text = words.word();
    // 31 characters take 62 of the 64 bytes, which leaves room for the zero that ends the text.
    // What counts are UTF-16 units, so a character beyond the basic plane takes two.
    if (text.size() > 31)
        words.fail(u"a text has 31 characters at most"_s);
    const QByteArray bytes(reinterpret_cast<const char*>(text.utf16()), text.size() * 2);
    out.write(bytes.leftJustified(textFieldSize, '\0'));
}

/// A packed bitmap with its size in front, and whether its alpha counts.
void writePicture(ByteWriter& out, Words& words)
{
    const QString path = words.word();
    // With 32 bits a pixel the rows need no padding: 16 by 16 pixels are 1024 bytes and the size
    // written below is 1064. A path that cannot be read gives a null picture, and converting it
    // keeps it null.
    const QImage picture = QImage(path).convertToFormat(QImage::Format_ARGB32);
    if (picture.isNull())
        words.fail(u"cannot read "_s + path);
    out.write(uint32_t(40 + picture.sizeInBytes()));
    // The 40 bytes of a bitmap header: its own size, width, height, one plane, 32 bits, no
    // compression, the size of the pixels and 16 bytes left at zero.
    out.write(uint32_t(40));
    out.write(int32_t(picture.width()));
    out.write(int32_t(picture.height()));
    out.write(uint16_t(1));
    out.write(uint16_t(32));
    out.write(uint32_t(0));
    out.write(uint32_t(picture.sizeInBytes()));
    out.write(QByteArray(16, '\0'));
    // A positive height in the header means that the bottom row comes first.
    for (int y = picture.height() - 1; y >= 0; --y)
        out.write(QByteArrayView(picture.constScanLine(y), picture.bytesPerLine()));
    out.write(uint32_t(1));
}

/// Writes the command of a shape or a marker line; false when the line is none.
bool writeCommand(ByteWriter& out, Words& words, bool alongLine)
{
    // Writes the kind byte only when the keyword is there, so the chain of tests below can try one
    // after another. When none fits, nothing has been written or taken, and the caller may use the
    // line for something else.
    const auto begin = [&](QStringView keyword, int kind) {
        const bool found = words.take(keyword);
        if (found)
            out.write(uint8_t(kind));
        return found;
    };
    if (begin(u"move", 0) || begin(u"line", 1)) {
        out.write(words.millimetres());
        out.write(words.millimetres());
    } else if (begin(u"arc", 6) || begin(u"segment", 12)) {
        out.write(words.millimetres());
        out.write(words.millimetres());
        out.write(float(words.number() * 127));
        out.write(uint8_t(0));
    } else if (begin(u"circle", 2)) {
        out.write(words.millimetres());
        out.write(words.choice({u"outline", u"filled", u"horizontal", u"vertical", u"radial", u"pen"}));
    } else if (begin(u"rectangle", 4)) {
        // Width and height are given in full and stored as halves: 6mm by 4mm becomes 3 and 2.
        out.write(words.millimetres() / 2);
        out.write(words.millimetres() / 2);
        out.write(uint8_t(words.take(u"pen") ? 5 : words.choice({u"outline", u"filled"})));
    } else if (begin(u"picture", 7)) {
        writePicture(out, words);
    } else if (begin(u"character", 10)) {
        writeText(out, words);
        const QString character = words.word();
        if (character.size() != 1)
            words.fail(character + u" is not one character"_s);
        out.write(character[0].unicode());
        out.write(uint8_t(0));
        out.write(words.integer<uint8_t>());
    } else if (!alongLine && begin(u"arrow", 11)) {
        out.write(words.millimetres());
        out.write(words.millimetres() / 2);
        out.write(words.millimetres());
    } else if (alongLine && begin(u"place", 8)) {
        out.write(words.integer<uint32_t>());
        uint8_t fontHeight = 0;
        float scale = 1, turned = 0;
        words.options({{u"font", [&] { fontHeight = words.tenths<uint8_t>(); }},
                       {u"scale", [&] { scale = float(words.number()); }},
                       {u"turned", [&] { turned = 1; }}});
        // The options may stand in any order but the file has a fixed one, so they are written
        // only once all are read. The flag takes four bytes, being a float in the file.
        out.write(fontHeight);
        out.write(turned);
        out.write(scale);
    } else if (words.take(u"nothing")) {
        const auto kind = words.integer<uint8_t>();
        out.write(kind);
        // Kinds 3 and 5 have 9 and 13 bytes of values that readCommands skips; other kinds are
        // written as the kind byte alone.
        out.write(QByteArray(kind == 3 ? 9 : kind == 5 ? 13 : 0, '\0'));
    } else {
        return false;
    }
    words.end();
    return true;
}

QByteArray shapeRecord(Block& block)
{
    ByteWriter out;
    out.write(block.head.integer<uint32_t>());
    writeText(out, block.head);
    block.head.end();
    out.write(uint16_t(block.parts.size()));
    for (Words& words : block.parts) {
        if (!writeCommand(out, words, false))
            words.fail(u"not a command of a shape"_s);
    }
    return out.bytes();
}

QByteArray pointRecord(Block& block)
{
    // The size stands before the name in the file but behind it in the description, so the name
    // waits in a writer of its own.
    ByteWriter out, name;
    uint8_t size = 0;
    out.write(uint8_t(1));
    out.write(block.head.integer<uint32_t>());
    writeText(name, block.head);
    block.head.options({{u"size", [&] { size = block.head.tenths<uint8_t>(); }}});
    out.write(size);
    out.write(name.bytes());
    out.write(uint16_t(block.parts.size()));
    for (Words& words : block.parts) {
        const uint8_t kind = words.choice({u"square", u"shape"});
        const auto shape = kind == 1 ? words.integer<uint32_t>() : 0;
        uint32_t color = 0, pen = 0, brush = 0;
        float scale = 1, x = 0, y = 0, rotation = 0;
        words.options({{u"color", [&] { color = words.color(); }},
                       {u"pen", [&] { pen = words.color(); }},
                       {u"brush", [&] { brush = words.color(); }},
                       {u"scale", [&] { scale = float(words.number()); }},
                       {u"at", [&] { x = words.millimetres(), y = words.millimetres(); }},
                       {u"rotated", [&] { rotation = float(words.number()); }}});
        out.write(kind);
        // A square has only its colour and an unused byte, five in all; a shape goes on below with
        // 28 bytes in the order readPointType takes them.
        if (kind == 0) {
            out.write(color);
            out.write(uint8_t(0));
            continue;
        }
        out.write(pen);
        out.write(brush);
        for (const float value : {scale, x, y, rotation})
            out.write(value);
        out.write(shape);
    }
    return out.bytes();
}

QByteArray lineRecord(Block& block)
{
    // The number of parts stands before them but is known only at the end, since a marker takes
    // over the lines of its commands.
    ByteWriter out, parts;
    out.write(uint8_t(2));
    out.write(block.head.integer<uint32_t>());
    writeText(out, block.head);
    block.head.end();
    uint16_t partCount = 0;
    for (auto line = block.parts.begin(); line != block.parts.end(); ++partCount) {
        Words& words = *line++;
        const uint8_t kind = words.choice({u"casing", u"stroke", u"marker", u"double"});
        uint8_t width = 0, ends = 0, direction = 0;
        int16_t offset = 0;
        uint32_t pen = 0, brush = 0;
        float distance = 0;
        std::vector<float> dashes;
        words.options({{u"width", [&] { width = words.tenths<uint8_t>(); }},
                       {u"pen", [&] { pen = words.color(); }},
                       {u"brush", [&] { brush = words.color(); }},
                       {u"ends",
                        [&] {
                            ends = words.choice({u"flat", u"square", u"round", u"bevel", u"mixed"});
                        }},
                       {u"offset", [&] { offset = words.tenths<int16_t>(); }},
                       {u"distance", [&] { distance = words.millimetres(); }},
                       {u"once", [&] { direction = 1; }},
                       {u"backwards", [&] { direction = 2; }},
                       {u"dashes", [&] {
                            while (words.isNumber())
                                dashes.push_back(words.millimetres());
                        }}});
        parts.write(kind);
        parts.write(width);
        parts.write(ends);
        parts.write(offset);
        if (kind == 2) {
            parts.write(uint8_t(0));
            parts.write(pen);
            parts.write(brush);
            parts.write(direction);
            ByteWriter commands;
            int32_t count = 0;
            // The lines after a marker belong to it as long as they are commands. writeCommand
            // leaves the first other one untouched, and the outer loop reads it as the next part.
            // The commands have a writer of their own because their count comes first.
            for (; line != block.parts.end() && writeCommand(commands, *line, true); ++line)
                ++count;
            parts.write(count);
            parts.write(commands.bytes());
            continue;
        }
        parts.write(uint8_t(dashes.size()));
        for (const float length : dashes)
            parts.write(length);
        parts.write(pen);
        parts.write(brush);
        if (kind == 3)
            parts.write(distance);
    }
    out.write(partCount);
    out.write(parts.bytes());
    return out.bytes();
}

void writeBits(ByteWriter& out, std::span<Words> rows)
{
    QByteArray bits;
    QString row;
    for (Words& words : rows) {
        words.choice({u"row"});
        const QString next = words.word();
        words.end();
        if (!row.isEmpty() && next.size() != row.size())
            words.fail(u"this row has another length"_s);
        row = next;
        QByteArray bytes((row.size() + 7) / 8, '\0');
        // The leftmost pixel is the lowest bit: X..X sets bits 0 and 3 and gives 9.
        for (qsizetype x = 0; x < row.size(); ++x)
            bytes[x / 8] = char(bytes[x / 8] | (row[x] == u'X') << x % 8);
        bits += bytes;
    }
    out.write(uint32_t(bits.size()));
    out.write(uint32_t(row.size()));
    out.write(uint32_t(rows.size()));
    out.write(bits);
}

QByteArray fillRecord(Block& block)
{
    Words& words = block.head;
    // Options come in any order while the file has kind, colours, content and name in this one, so
    // content and name are collected apart.
    ByteWriter out, name, content;
    out.write(uint8_t(3));
    out.write(words.integer<uint32_t>());
    writeText(name, words);
    uint8_t kind = 0;
    uint32_t front = 0, back = 0;
    words.options({{u"front", [&] { front = words.color(); }},
                   {u"back", [&] { back = words.color(); }},
                   {u"solid", [&] { kind = 0; }},
                   {u"empty", [&] { kind = 1; }},
                   {u"bits",
                    [&] {
                        kind = 2;
                        writeBits(content, block.parts);
                    }},
                   {u"symbols",
                    [&] {
                        kind = 3;
                        content.write(words.integer<uint32_t>());
                        content.write(words.millimetres());
                        content.write(-words.millimetres()); // so it is stored
                    }},
                   {u"picture",
                    [&] {
                        kind = 4;
                        writePicture(content, words);
                        // These four bytes are skipped by readFillType after the alpha flag that
                        // writePicture adds; without them the name would be read from the wrong
                        // place.
                        content.write(uint32_t(1));
                    }},
                   {u"shadowed", [&] {
                        kind = 5;
                        content.write(words.integer<int16_t>());
                        content.write(words.integer<int16_t>());
                    }}});
    out.write(kind);
    out.write(back);
    out.write(front);
    out.write(content.bytes());
    out.write(name.bytes());
    return out.bytes();
}

QByteArray labelRecord(Block& block)
{
    Words& words = block.head;
    // The font may be left out; then this writer stays empty and is filled up below with 64 zeros,
    // an empty face name that leaves the choice to the renderer.
    ByteWriter out, font;
    out.write(uint8_t(4));
    out.write(words.integer<uint32_t>());
    writeText(out, words);
    uint8_t points = 0, decoration = 0, size = 1, limit = 0;
    uint32_t weight = 400, pen = 0, brush = 0, shape = 0;
    int16_t slant = 0;
    int32_t x = 0, y = 0;
    const auto box = [&](uint8_t kind) {
        decoration = kind;
        size = words.integer<uint8_t>();
        limit = words.integer<uint8_t>();
    };
    const auto behind = [&](uint8_t kind) {
        decoration = kind;
        shape = words.integer<uint32_t>();
        x = words.integer<int32_t>();
        y = words.integer<int32_t>();
        limit = words.integer<uint8_t>();
    };
    words.options({{u"font", [&] { writeText(font, words); }},
                   {u"size", [&] { points = words.integer<uint8_t>(); }},
                   {u"weight", [&] { weight = words.integer<uint32_t>(); }},
                   {u"slant", [&] { slant = words.integer<int16_t>(); }},
                   {u"pen", [&] { pen = words.color(); }},
                   {u"brush", [&] { brush = words.color(); }},
                   {u"box", [&] { box(1); }},
                   {u"frame", [&] { decoration = 2; }},
                   {u"shape", [&] { behind(3); }},
                   {u"halo", [&] { decoration = 4, size = words.integer<uint8_t>(); }},
                   {u"framed", [&] { box(5); }},
                   {u"stretched", [&] { behind(6); }}});
    out.write(font.bytes().leftJustified(textFieldSize, '\0'));
    out.write(points);
    out.write(weight);
    out.write(slant);
    out.write(pen);
    out.write(brush);
    out.write(decoration);
    out.write(size);
    out.write(shape);
    out.write(x);
    out.write(y);
    out.write(limit);
    return out.bytes();
}

/// The files of a library by what their names have behind that of the description.
std::map<QString, QByteArray> compile(const QString& description)
{
    std::vector<Block> blocks;
    int number = 0;
    for (const QString& line : description.split(u'\n')) {
        // Every line is counted, also empty ones and comments, so that mistakes name the line as
        // an editor shows it.
        Words words(line, ++number);
        if (words.atEnd())
            continue;
        // A line that starts at the margin opens a block, an indented one belongs to the block
        // before. The line has at least one word here, so its first character exists.
        if (!line[0].isSpace())
            blocks.push_back({words, {}});
        else if (!blocks.empty())
            blocks.back().parts.push_back(words);
        else
            words.fail(u"belongs to nothing"_s);
    }

    ByteWriter header;
    header.write(uint32_t(1));
    header.write(QByteArray(textFieldSize, '\0'));
    std::map<QString, QByteArray> files;
    // Styles before the first scale line are for any scale. A scale line holds for the styles
    // after it, up to the next one.
    std::vector<int32_t> scales{0};
    const auto addStyles = [&](const Block& block, QByteArray (*record)(Block&)) {
        for (size_t i = 0; i < scales.size(); ++i) {
            const int32_t scale = scales[i];
            // Each scale has its own file, begun with the header when its first style arrives:
            // 5000 goes to _5000.sl and 0 to .sl.
            QByteArray& content = files[scale ? u"_%1.sl"_s.arg(scale) : u".sl"_s];
            if (content.isEmpty())
                content = header.bytes() + QByteArray(reinterpret_cast<const char*>(&scale), sizeof scale);
            // Records use up the words they read, so a fresh block is made for each scale. Only
            // the parts are chosen by scale; the head is the same for all.
            Block chosen{block.head, {}};
            for (const Words& part : block.parts) {
                if (const auto words = part.forScale(i, scales.size()))
                    chosen.parts.push_back(*words);
            }
            content += record(chosen);
        }
    };
    for (Block& block : blocks) {
        switch (block.head.choice({u"scale", u"shape", u"point", u"line", u"fill", u"label"})) {
        case 0:
            scales = block.head.scales();
            break;
        case 1: {
            QByteArray& content = files[u".sp"_s];
            if (content.isEmpty())
                content = header.bytes();
            content += shapeRecord(block);
            break;
        }
        case 2:
            addStyles(block, pointRecord);
            break;
        case 3:
            addStyles(block, lineRecord);
            break;
        case 4:
            addStyles(block, fillRecord);
            break;
        case 5:
            addStyles(block, labelRecord);
            break;
        }
    }
    return files;
}

} // namespace

int main(int argumentCount, char** arguments)
{
    if (argumentCount != 3) {
        std::fputs("symbolc DESCRIPTION FOLDER\n", stderr);
        return 1;
    }
    const QFileInfo description(QFile::decodeName(arguments[1]));
    // Made absolute before the current folder changes below; otherwise a relative folder would
    // then be looked for beside the description.
    const QDir folder(QFileInfo(QFile::decodeName(arguments[2])).absoluteFilePath());
    const auto text = readFile(description.filePath());
    if (!text || !folder.mkpath(u"shape"_s)) {
        std::fprintf(stderr, "%s: cannot read it or make the folder\n", arguments[1]);
        return 1;
    }
    QDir::setCurrent(description.path()); // where the pictures lie
    try {
        // The whole description is compiled before the first file is written, so a mistake in it
        // leaves the files in the folder as they were.
        for (const auto& [ending, content] : compile(QString::fromUtf8(*text))) {
            // From city.txt come shape/city.sp, city.sl and, for a scale of 5000, city_5000.sl.
            const QString name =
                (ending == u".sp" ? u"shape/"_s : QString()) + description.completeBaseName() + ending;
            QString error;
            if (!writeFile(folder.filePath(name), content, &error)) {
                std::fprintf(stderr, "%s: %s\n", qPrintable(folder.filePath(name)), qPrintable(error));
                return 1;
            }
        }
    } catch (const Mistake& mistake) {
        std::fprintf(stderr, "%s:%d: %s\n", arguments[1], mistake.line, qPrintable(mistake.text));
        return 1;
    }
    return 0;
}
