#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include <QRectF>
#include <QString>

#include "mapengine/map/export.h"

/// Keeps the names and point symbols of one redraw from covering each other. Rectangles are pixels of the
/// map; what lies outside is free. Maps may be given one that decides otherwise (CGeoMap::SetLabelManager).
class MAP_EXPORT CLabelManager
{
public:
    virtual ~CLabelManager() = default;

    virtual void SetLabelBound(const QSize& size);
    virtual void Clear();

    /// Finds room for a name. Its rectangle comes with the lower left corner at the anchor. The position is
    /// the wanted side of it (LABEL_INFO::LabelPos), 0 in the middle, -1 as it is; others are tried when
    /// adjust is set. Offset is the distance from the anchor.
    virtual std::optional<QRectF> TryShowLabel(const QRectF& rect, int offset, int position,
                                               bool adjust) const;
    /// The same without looking whether anything is there.
    static std::optional<QRectF> PlaceLabel(const QRectF& rect, int offset, int position);
    virtual void InsertLabel(const QRectF& rect);
    virtual bool IsRectLabel(const QRectF& rect) const { return names.isTaken(rect); }

    virtual void InsertSymbol(const QRectF& rect) { symbols.take(rect); }
    virtual bool IsSymbolCover(const QRectF& rect) const { return symbols.isTaken(rect); }

    /// Whether another feature of the layer shows the same name less than 256 pixels (at 96 DPI) away.
    virtual bool IsLabelDup(int layerId, int featureId, const QString& text, const QRectF& rect) const;
    virtual void InsertLabelDupInfo(int layerId, int featureId, const QString& text, const QRectF& rect);

    /// Takes the surroundings of a point for it; false when another point of the layer has them.
    virtual bool InsertPointDensity(int layerId, const QPointF& point, const QSize& density);

    /// Both lines of a name that is longer than a line may be: divided before a bracket, or in the middle.
    static std::pair<QString, QString> SplitLabel(const QString& text, int lineLength);

private:
    /// One byte for each pixel.
    class Grid
    {
    public:
        void resize(const QSize& newSize);
        void clear() { std::fill(taken.begin(), taken.end(), 0); }
        void take(const QRectF& rect);
        bool isTaken(const QRectF& rect) const;

    private:
        QRect cells(const QRectF& rect) const;

        QSize size{0, 0};
        std::vector<char> taken;
    };
    struct Shown
    {
        int layerId;
        int featureId;
        QPointF center;
    };

    Grid names;
    Grid symbols;
    QRectF inner; ///< away from the edges, where names count for IsLabelDup
    std::unordered_map<QString, std::vector<Shown>> shownNames;
    std::unordered_map<quint64, QPointF> densePoints; ///< at most one in each cell of a layer
};
