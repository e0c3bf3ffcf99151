#include "mapengine/stores/ogr/drawings.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <string>

#include <QHash>

namespace {

/// Lines end with CR, LF or both.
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
    if (file.sgetc() == (next == '\n' ? '\r' : '\n'))
        file.sbumpc();
    return true;
}

/// What a drawing's blocks hold, and the drawing itself. It is read as GDAL does, which also takes what no
/// other program would write.
class Blocks
{
public:
    void Add(int group, const std::string& text)
    {
        constexpr size_t longest = 256; // of names, which are cut
        const QByteArrayView value(text.data(), qsizetype(std::min(text.size(), longest)));
        const auto named = [&value] { return "name " + value.toByteArray(); };
        const auto numbered = [&value] { return "number " + value.toByteArray(); };
        const bool isLink = group >= 340; // perhaps to a block
        if (group == 0)
            begin(value.toByteArray().toUpper());
        else if (entity == "SECTION" && group == 2)
            areBlocks = value.compare("BLOCKS", Qt::CaseInsensitive) == 0;
        else if (entity == "BLOCK" && part != drawing && (group == 2 || group == 330))
            parts[group == 2 ? named() : numbered()].others[part] = 1;
        else if ((entity == "INSERT" || entity == "DIMENSION") && group == 2)
            held.push_back(named());
        else if (entity == "INSERT" && (group == 70 || group == 71)) // columns and rows
            times *= std::max(1, std::atoi(text.data()));
        else if (entity.endsWith("LEADER") && isLink)
            held.push_back(numbered());
        else if (entity == "DIMSTYLE" && isLink)
            parts[arrows].others[numbered()] = 1;
    }
    double CountShapes()
    {
        begin({});
        return shapesOf(drawing, 0);
    }

private:
    struct Part
    {
        double shapes = 0;
        QHash<QByteArray, double> others; ///< that it holds, and how often
    };
    /// Of all styles: leaders end in them.
    static inline const QByteArray arrows = "arrows", drawing = "drawing";

    /// The entity before is over.
    void begin(const QByteArray& next)
    {
        const bool isInsert = entity == "INSERT"; // empty blocks take their time, too
        if (isInsert || (part != drawing && entity != "BLOCK" && entity != "VERTEX" && entity != "SEQEND"))
            parts[part].shapes += times;
        for (const QByteArray& other : held) {
            parts[part].others[other] += times;
            if (!isInsert && part != drawing) // made as soon as the block is read
                ++parts[drawing].others[other];
        }
        held.clear();
        times = 1;
        entity = next;
        if (entity == "SECTION" || entity == "ENDBLK")
            part = drawing;
        else if (entity == "BLOCK" && areBlocks && part == drawing)
            part = "block " + QByteArray::number(++count);
        else if (entity.endsWith("LEADER"))
            held.push_back(arrows);
    }

    double shapesOf(const QByteArray& name, int depth)
    {
        constexpr int deepest = 200; // GDAL's calls go as deep
        if (depth > deepest)
            return HUGE_VAL;
        const Part whole = std::exchange(parts[name], {HUGE_VAL, {}}); // one that holds itself has no end
        double shapes = whole.shapes;
        for (auto other = whole.others.begin(); other != whole.others.end(); ++other)
            shapes += other.value() * shapesOf(other.key(), depth + 1);
        return parts[name].shapes = shapes;
    }

    QHash<QByteArray, Part> parts;
    QByteArray part = drawing;
    int count = 0;
    bool areBlocks = false; ///< in this section
    QByteArray entity;
    double times = 1;             ///< that the entity is there
    std::vector<QByteArray> held; ///< by the entity
};

} // namespace

double ShapesFromBlocks(const QByteArray& path)
{
    std::filebuf file;
    file.open(path.data(), std::ios::in | std::ios::binary);
    Blocks blocks;
    for (std::string group, value; readLine(file, group) && readLine(file, value);)
        blocks.Add(std::atoi(group.data()), value);
    return blocks.CountShapes();
}
