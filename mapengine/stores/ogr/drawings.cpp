#include "mapengine/stores/ogr/drawings.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <string>
#include <vector>

#include <QHash>

namespace {
struct Block
{
    double shapes = 0;
    std::vector<std::pair<QByteArray, double>> others; ///< by name, and how often
};

double shapesOf(const QByteArray& name, QHash<QByteArray, Block>& blocks, int depth)
{
    constexpr int deepest = 100;
    if (depth > deepest)
        return HUGE_VAL;
    const Block block = std::exchange(blocks[name], {}); // nothing, where it holds itself
    double shapes = block.shapes;
    for (const auto& [other, times] : block.others)
        shapes += times * (1 + shapesOf(other, blocks, depth + 1)); // empty ones take their time, too
    blocks[name].shapes = shapes;
    return shapes;
}
} // namespace

double ShapesFromBlocks(const QString& path)
{
    std::ifstream file(path.toStdString());
    QHash<QByteArray, Block> blocks;
    QByteArray name, entity; // what lies in no block is the drawing itself
    for (std::string first, second; std::getline(file, first) && std::getline(file, second);) {
        const int group = std::atoi(first.data());
        const QByteArrayView value = QByteArrayView(second).trimmed();
        const bool isInsert = entity == "INSERT";
        if (group == 0) {
            entity = value.toByteArray();
            if (entity == "ENDBLK")
                name.clear();
            if (entity == "INSERT")
                blocks[name].others.emplace_back(QByteArray(), 1);
            else if (!name.isEmpty() && entity != "VERTEX" && entity != "SEQEND")
                ++blocks[name].shapes;
        } else if (group == 2 && entity == "BLOCK") {
            name = value.toByteArray();
        } else if (group == 2 && isInsert) {
            blocks[name].others.back().first = value.toByteArray();
        } else if ((group == 70 || group == 71) && isInsert) { // columns and rows
            blocks[name].others.back().second *= std::max(1, value.toInt());
        }
    }
    return shapesOf({}, blocks, 0);
}
