/*
 * Finds room for names and point symbols in one redraw. Two grids with a byte for each pixel
 * remember what names and symbols have taken, and a name must find both free. TryShowLabel only
 * looks, so InsertLabel has to follow before the next name is tried. A table of shown names finds
 * repeated ones, and a table of cells thins out points. SetLabelBound comes first: until then the
 * grids have no pixels and everything is free.
 */
#include "mapengine/map/core/label_manager.h"

#include <cstring>

#include "mapengine/render/render_manager.h"

namespace {

/// The order in which places are tried, by the wanted one.
constexpr int places[][8] = {{1, 5, 7, 2, 6, 8, 3, 4}, {2, 6, 8, 1, 5, 7, 3, 4}, {3, 6, 5, 4, 8, 7, 2, 1},
                             {4, 8, 7, 3, 6, 5, 2, 1}, {5, 1, 7, 3, 6, 2, 4, 8}, {6, 2, 8, 3, 5, 1, 4, 7},
                             {7, 1, 5, 4, 8, 2, 3, 6}, {8, 2, 6, 4, 7, 1, 3, 5}};

QRectF grown(const QRectF& rect)
{
    // Used both for what is tested and for what is taken, so two names stay about four pixels
    // apart, a name and a symbol about two.
    return rect.adjusted(-2, -2, 2, 2);
}

} // namespace

void CLabelManager::Grid::resize(const QSize& newSize)
{
    size = newSize;
    taken.assign(size_t(size.width()) * size_t(size.height()), 0);
}

/// The pixels that a rectangle touches.
QRect CLabelManager::Grid::cells(const QRectF& rect) const
{
    const auto pixel = [](double position, int size) {
        return int(std::clamp(position, -1.0, double(size)));
    };
    // A left edge at 10.6 begins with pixel 11, one at 10.5 still with 10. QRect includes its last
    // pixel, so a right edge at 20.9 ends with 20.
    return QRect(QPoint(pixel(rect.left() + 0.45, size.width()), pixel(rect.top() + 0.45, size.height())),
                 QPoint(pixel(rect.right(), size.width()), pixel(rect.bottom(), size.height()))) &
           QRect(QPoint(), size);
}

void CLabelManager::Grid::take(const QRectF& rect)
{
    const QRect area = cells(rect);
    for (int y = area.top(); y <= area.bottom(); ++y)
        std::memset(&taken[size_t(y) * size_t(size.width()) + size_t(area.left())], 1, size_t(area.width()));
}

bool CLabelManager::Grid::isTaken(const QRectF& rect) const
{
    const QRect area = cells(rect);
    // Off the map the area is empty, with its bottom above its top, so the loop does not run and
    // the grid is not indexed.
    for (int y = area.top(); y <= area.bottom(); ++y) {
        if (std::memchr(&taken[size_t(y) * size_t(size.width()) + size_t(area.left())], 1,
                        size_t(area.width())))
            return true;
    }
    return false;
}

void CLabelManager::SetLabelBound(const QSize& size)
{
    names.resize(size);
    symbols.resize(size);
    inner = QRectF(QPointF(8, 8), QSizeF(size) - QSizeF(16, 16));
    Clear();
}

void CLabelManager::Clear()
{
    names.clear();
    symbols.clear();
    shownNames.clear();
    densePoints.clear();
}

std::optional<QRectF> CLabelManager::PlaceLabel(const QRectF& rect, int offset, int position)
{
    // With w = 40, h = 10, offset 5 and the anchor at (100, 100), the rectangle covers x 100 to
    // 140 and y 90 to 100. Position 1 moves it to x 55 to 95 and y 95 to 105, left of the anchor
    // and centred on its height.
    const double w = rect.width(), h = rect.height();
    switch (position) {
    case -1:
        return rect;
    case 0:
        return rect.translated(-w / 2, h / 2);
    case 1:
        return rect.translated(-w - offset, h / 2);
    case 2:
        return rect.translated(offset, h / 2);
    case 3:
        return rect.translated(-w / 2, -offset);
    case 4:
        return rect.translated(-w / 2, h + offset);
    case 5:
        return rect.translated(-w - offset, -offset);
    case 6:
        return rect.translated(offset, -offset);
    case 7:
        return rect.translated(-w - offset, h + offset);
    case 8:
        return rect.translated(offset, h + offset);
    }
    return {};
}

std::optional<QRectF> CLabelManager::TryShowLabel(const QRectF& rect, int offset, int position,
                                                  bool adjust) const
{
    const auto tryPlace = [&](int place) {
        const auto placed = PlaceLabel(rect, offset, place);
        const bool isFree = placed && !names.isTaken(grown(*placed)) && !symbols.isTaken(grown(*placed));
        return isFree ? placed : std::nullopt;
    };
    if (position < 1 || position > 8 || !adjust)
        return tryPlace(position);
    for (const int place : places[position - 1]) {
        if (const auto placed = tryPlace(place))
            return placed;
    }
    return {};
}

void CLabelManager::InsertLabel(const QRectF& rect)
{
    names.take(grown(rect));
}

bool CLabelManager::IsLabelDup(int layerId, int featureId, const QString& text, const QRectF& rect) const
{
    // Distances are compared squared. At a zoom of 2 the limit is 65535 * 4 = 262140, just under
    // 512 pixels.
    const double near = 65535 * std::pow(CRenderManager::m_RenderContex.Zoom(), 2);
    const auto found = shownNames.find(text);
    return found != shownNames.end() &&
           std::any_of(found->second.begin(), found->second.end(), [&](const Shown& other) {
               const QPointF apart = other.center - rect.center();
               return other.layerId == layerId && other.featureId != featureId &&
                      QPointF::dotProduct(apart, apart) < near;
           });
}

void CLabelManager::InsertLabelDupInfo(int layerId, int featureId, const QString& text, const QRectF& rect)
{
    // A name wholly within the outer eight pixels is not noted, so it cannot keep the same name of
    // another feature away.
    if (inner.intersects(rect))
        shownNames[text].push_back({layerId, featureId, rect.center()});
}

bool CLabelManager::InsertPointDensity(int layerId, const QPointF& point, const QSize& density)
{
    const auto key = [layerId](int column, int row) {
        // The layer has the upper 16 bits, column and row 24 each. The masks keep the sign bits of
        // negative cells out of their neighbours.
        return quint64(layerId) << 48 | quint64(column & 0xffffff) << 24 | quint64(row & 0xffffff);
    };
    const int column = int(std::floor(point.x() / density.width()));
    const int row = int(std::floor(point.y() / density.height()));
    // A point nearer than the density can only be in this cell or the eight around it: at a width
    // of 50, x = 49 and x = 51 lie in different cells. Two points of one cell are too near anyway,
    // so one for each cell is enough.
    for (int x = column - 1; x <= column + 1; ++x) {
        for (int y = row - 1; y <= row + 1; ++y) {
            const auto other = densePoints.find(key(x, y));
            if (other != densePoints.end() && std::abs(other->second.x() - point.x()) < density.width() &&
                std::abs(other->second.y() - point.y()) < density.height())
                return false;
        }
    }
    densePoints.emplace(key(column, row), point);
    return true;
}

std::pair<QString, QString> CLabelManager::SplitLabel(const QString& text, int lineLength)
{
    if (lineLength <= 0 || text.size() <= lineLength)
        return {text, {}};
    const qsizetype bracket = text.indexOf(u'(');
    // Of an odd length the first line gets more: 7 characters become 4 and 3.
    const qsizetype split = bracket > 0 ? bracket : text.size() - text.size() / 2;
    return {text.left(split), text.mid(split)};
}
