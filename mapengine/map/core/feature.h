#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "mapengine/map/export.h"
#include "mapengine/render/style_records.h"
#include "mapengine/topology/buffer_op.h"
#include "mapengine/topology/relate_op.h"

class ByteReader;
class ByteWriter;

/// Kinds of geometry, with the numbers that well-known binary gives them.
enum class FeatureType
{
    None,
    Point,
    PolyLine,
    Polygon,
    MultiPoint,
    MultiPolyline,
    MultiPolygon,
    Collection
};

/// One geometry with its id, texts and styles: what layers draw, search and edit. Coordinates are those of
/// the dataset. Envelope, length and topology graph are computed when asked for and kept until the geometry
/// changes.
class MAP_EXPORT CFeature
{
public:
    virtual ~CFeature() = default;
    virtual std::unique_ptr<CFeature> Clone() const = 0;

    FeatureType GetType() const { return type; }

    /// Id in its dataset; -1 until the store gives one.
    int GetGraphID() const { return id; }
    virtual void SetGraphID(int newId) { id = newId; }

    /// The text written at the feature, and its second line.
    const QString& GetLabel() const { return label; }
    const QString& GetLabel2() const { return label2; }
    virtual void SetLabel(const QString& text) { label = text; }
    virtual void SetLabel2(const QString& text) { label2 = text; }

    SYMBOL_STYLE symbolStyle;
    LABEL_INFO labelInfo;
    PointD labelPos; ///< where the label stands; a point's own position, (0, 0) where it is not set
    int zLevel = 0;

    /// Not valid while there are no points.
    const RectB& GetEnvelope() const;
    /// Where the point is, the middle of a line, the centroid of an area.
    virtual std::optional<PointD> GetCenter() const = 0;

    /// Whether the point lies on the feature; the edge of an area belongs to it.
    virtual bool IsPtIn(const PointD& point) const = 0;
    /// Whether anything of the feature lies in the box.
    virtual bool RectCross(const RectB& box) const = 0;

    struct Nearest
    {
        PointD point;
        int segment = 0; ///< within its line or ring
    };
    /// The place nearest to a point; none for a point inside an area, or without geometry.
    virtual std::optional<Nearest> ClosestPoints(const PointD& point) const = 0;

    /// Every vertex in editing order: a polygon's exterior ring and then its holes, each with its closing
    /// point; a collection's members one after the other.
    virtual void ForEachVertex(const std::function<void(const PointD&)>& visit) const = 0;
    /// Moves one vertex, by its number in that order, and returns where it was. Closed rings stay closed.
    virtual std::optional<PointD> UpdatePoint(int index, const PointD& point) = 0;
    /// Puts every vertex, and the label, somewhere else.
    virtual void ConvertPoints(const std::function<PointD(const PointD&)>& convert);
    void Move(const PointD& from, const PointD& to);

    /// What this feature is to another one. The edge of an area belongs to it: a point there touches the area
    /// and lies within it.
    bool IsWithin(const CFeature& other) const;
    bool IsContain(const CFeature& other) const;
    bool IsTouch(const CFeature& other) const;
    bool IsIntersects(const CFeature& other) const;
    /// The nearest places of both; none when they meet.
    std::optional<::ClosestPoints> ClosestPoints(const CFeature& other) const;

    /// New features; lines and areas come as multi features. Null for an empty result, and after a failure,
    /// which error then explains.
    std::unique_ptr<CFeature> IntersectWith(const CFeature& other, QString* error = nullptr) const;
    std::unique_ptr<CFeature> UnionWith(const CFeature& other, QString* error = nullptr) const;
    std::unique_ptr<CFeature> Difference(const CFeature& other, QString* error = nullptr) const;
    std::unique_ptr<CFeature> SymmetricDifference(const CFeature& other, QString* error = nullptr) const;
    std::unique_ptr<CFeature> Buffer(const CBufferOp& buffer, QString* error = nullptr) const;

    /// The shape as the topology library takes it, for questions asked to many features.
    const CGeometryGraph& ToGeom() const;

    /// What stores keep beside the geometry: label position (or length of a line) and both styles, as far as
    /// they differ from the defaults.
    QByteArray GetExternData() const;
    /// False, and nothing changed, when the data belongs to another geometry: somebody may have given this
    /// one more parts, or fewer.
    bool SetExternData(QByteArrayView data);

protected:
    explicit CFeature(FeatureType type) : type(type) {}
    CFeature(const CFeature&) = default;
    CFeature(CFeature&&) = default;
    CFeature& operator=(const CFeature&) = default;
    CFeature& operator=(CFeature&&) = default;

    /// Drops what was computed.
    void geometryChanged();

private:
    friend class CGeoCollection;

    virtual RectB makeEnvelope() const = 0;
    virtual void addTo(CGeometryGraph& graph) const = 0;
    virtual void writeAnchor(ByteWriter& writer) const;
    virtual void readAnchor(ByteReader& reader);
    virtual qsizetype anchorSize() const { return 2 * sizeof(double); } ///< in bytes

    /// Stays with its feature: a copy, which may go to another thread, makes its own.
    struct OwnGraph
    {
        OwnGraph() = default;
        OwnGraph(const OwnGraph&) {}
        OwnGraph& operator=(const OwnGraph&)
        {
            graph.reset();
            return *this;
        }
        std::unique_ptr<CGeometryGraph> graph;
    };

    FeatureType type;
    int id = -1;
    QString label;
    QString label2;
    mutable RectB envelope;
    mutable OwnGraph own;
};
