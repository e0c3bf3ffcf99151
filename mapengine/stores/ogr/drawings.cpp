#include "mapengine/stores/ogr/drawings.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <string>
#include <vector>

#include <cpl_conv.h>
#include <QHash>

namespace {

/// Lines end with CR, LF or both. Where a file was cut off after a CR, the line keeps it: GDAL would look for
/// the LF for ever.
bool readLine(std::streambuf& file, std::string& line)
{
    constexpr int end = std::char_traits<char>::eof();
    line.clear();
    int next = file.sbumpc();
    for (; next != '\n' && next != '\r'; next = file.sbumpc()) {
        if (next == end)
            return !line.empty();
        line += char(next);
    }
    const int after = file.sgetc();
    if (after == (next == '\n' ? '\r' : '\n'))
        file.sbumpc();
    else if (next == '\r' && (after == end || after == '\0'))
        line += '\r';
    return true;
}

/// Counts the shapes that GDAL makes of a drawing's blocks. It is read as GDAL does, which also takes what no
/// other program would write.
class Shapes
{
public:
    void Read(int group, const std::string& text)
    {
        const auto value = [&text] {
            constexpr size_t longest = 256; // of names, which are cut
            return QByteArray::fromStdString(text.substr(0, longest));
        };
        constexpr double bytes = 1000, head = 16; // that a shape takes in memory, and each of its values
        const bool isSolid = entity == "3DSOLID" || entity == "BODY" || entity == "REGION";
        if (group < 310 && !isSolid) // GDAL drops solids, pictures and what belongs to other programs
            size += (head + double(text.size())) / bytes;
        const bool isLeader = entity.endsWith("LEADER");
        if (group == 0)
            begin(value().toUpper());
        else if (group == 2)
            name = value();
        else if ((isLeader && group == 3) || (entity == "BLOCK" && group == 330) ||
                 (entity == "DIMSTYLE" && group == 341))
            other = value();
        else if (isLeader && group >= 340) // perhaps a block
            linked.push_back(value());
        else if (entity == "INSERT" && (group == 70 || group == 71)) // columns and rows
            times *= std::max(1, std::atoi(text.data()));
        else if (entity == "MULTILEADER" && group == 304) // a line, which has its own arrow
            ++times;
        else if (group == 42) // a bow: the more of a circle, the more points
            size += std::min(1.0, std::abs(CPLAtof(text.data())));
    }
    /// GDAL reads nothing behind what is drawn.
    bool HasEnd() const { return hasEnd; }
    bool AreTooMany()
    {
        begin({});
        for (auto block = drawn.begin(); block != drawn.end(); ++block)
            make(block.key(), block.value());
        return count > most;
    }

private:
    struct Block
    {
        double shapes = 0;
        QHash<QByteArray, double> inserted; ///< others, and how often
    };

    /// The entity before is over.
    void begin(const QByteArray& next)
    {
        if (entity == "SECTION") {
            areBlocks = name.compare("BLOCKS", Qt::CaseInsensitive) == 0;
            areDrawn = name.compare("ENTITIES", Qt::CaseInsensitive) == 0;
        } else if (entity == "BLOCK") {
            blockName = name;
            if (!other.isEmpty())
                numbers[other] = name;
        } else if (entity == "DIMSTYLE")
            arrows[name] = other;
        else if (entity == "INSERT") {
            (isBlock ? block.inserted : drawn)[name] += times;
            count += isBlock ? times : 0; // each is made with the block, though nobody may draw it
        } else if (entity == "ATTRIB")    // a text that each copy of the inserted block has
            count += times - 1;
        else if (entity == "DIMENSION")
            copy(name);
        else if (entity.endsWith("LEADER")) {
            copy(numbers.value(arrows.value(other)));
            for (const QByteArray& number : linked)
                copy(numbers.value(number));
        } else if (isBlock && entity != "SEQEND")
            block.shapes += std::max(size, least());
        if (isBlock && (next == "ENDBLK" || next == "ENDSEC")) {
            blocks[blockName] = std::exchange(block, {});
            isBlock = false;
        }
        hasEnd = hasEnd || (areDrawn && next == "ENDSEC");
        const bool isOther = next == "BLOCK" && (isBlock || !areBlocks);
        entity = isOther ? QByteArray() : next;
        isBlock = isBlock || entity == "BLOCK";
        name.clear();
        other.clear();
        linked.clear();
        times = next == "ATTRIB" ? times : 1;
        size = 0;
    }

    /// Lines become parts of one shape, texts stay on their own, and circles have many points.
    double least() const
    {
        return entity == "VERTEX"                           ? 0
               : entity == "CIRCLE" || entity == "ELLIPSE"  ? 2
               : entity == "ARC" || entity.endsWith("TEXT") ? 1
                                                            : 0.25;
    }

    /// What isn't inserted becomes a part of the block that is read.
    void copy(const QByteArray& from)
    {
        if (!isBlock) {
            drawn[from] += times;
            return;
        }
        const double before = count;
        make(from, times);
        block.shapes += count - before;
    }

    void make(const QByteArray& from, double often, int depth = 0)
    {
        constexpr int deepest = 130; // the rest is left out
        count += often;              // also empty ones take their time
        if (depth > deepest || count > most || !blocks.contains(from))
            return;
        const Block whole = std::exchange(blocks[from], {}); // which is left out within itself
        count += often * whole.shapes;
        for (auto each = whole.inserted.begin(); each != whole.inserted.end(); ++each)
            make(each.key(), often * each.value(), depth + 1);
        blocks[from] = whole;
    }

    static constexpr double most = 3e6; // some gigabytes: whoever reads them all holds them all
    double count = 0;
    QHash<QByteArray, Block> blocks;
    QHash<QByteArray, QByteArray> numbers; ///< whose blocks' names they are
    QHash<QByteArray, QByteArray> arrows;  ///< numbers of blocks, by style
    QHash<QByteArray, double> drawn;       ///< blocks, and how often
    bool areBlocks = false;                ///< in this section
    bool areDrawn = false;                 ///< the shapes in this section
    bool hasEnd = false;                   ///< that section
    bool isBlock = false;                  ///< in a block
    Block block;
    QByteArray blockName;

    QByteArray entity;
    QByteArray name;
    QByteArray other;               ///< that it names: a style, or a number
    std::vector<QByteArray> linked; ///< numbers
    double times = 1;               ///< that it is there
    double size = 0;                ///< as many plain shapes would take
};

} // namespace

bool MakesTooManyShapes(const QByteArray& path)
{
    std::filebuf file;
    file.open(path.data(), std::ios::in | std::ios::binary);
    Shapes shapes;
    for (std::string group, value; readLine(file, group) && readLine(file, value);) {
        shapes.Read(std::atoi(group.data()), value);
        if (value.ends_with('\r') && !shapes.HasEnd())
            return true;
    }
    return shapes.AreTooMany();
}
