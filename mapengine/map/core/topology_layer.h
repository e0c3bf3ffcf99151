#pragma once

#include "mapengine/map/core/vect_layer.h"

class CGeoPolyLine;

/// A network of roads, say: arcs between nodes, each half a dataset and a vector layer of its own. An arc has
/// the ids of the nodes where it begins and ends in its attributes "Snode" and "Enode".
class MAP_EXPORT CQuillonLayer : public CGeoLayer
{
public:
    CQuillonLayer(CGeoMap& map, const QString& name);

    /// A dataset "roads" of a database or .dbx file is "roads_ARC" and "roads_NODE" there. A file "roads.ssa"
    /// has its nodes beside it, in "roads_n.ssn".
    bool Open(const QString& source, const QString& dataset) override;

    // How the halves look, and what they show.
    CGeoVectLayer& GetArcData() { return arcs; }
    CGeoVectLayer& GetNodeData() { return nodes; }
    std::vector<CGeoLayer*> GetParts() override { return {&arcs, &nodes}; }

    CGeoDataSets SearchArcByStartNode(int node) const;
    CGeoDataSets SearchArcByEndNode(int node) const;
    CGeoDataSets SearchArcByNode(int node) const;
    /// The arcs from one node to another.
    CGeoDataSets GetArc(int startNode, int endNode) const;
    std::optional<PointD> GetNodeById(int id) const;
    /// The node at exactly that place; -1 when there is none.
    int GetNodeByCoord(const PointD& place) const;

    // Edits. Each is made whole or not at all, and is added to a step that can be taken back, if there is
    // one. False when it has not been made.

    /// Adds an arc between nodes, which are not checked. There is one at most in each direction. With skip
    /// set nothing has to be done.
    bool AddArc(CGeoPolyLine& arc, int startNode, int endNode, bool skip = false,
                CGeoBatchCommand* step = nullptr);
    /// Nodes that no arc needs any more go with it.
    bool DeleteArc(int id, CGeoBatchCommand* step = nullptr);
    /// Its arcs go with it, and the nodes that no other arc needs.
    bool DeleteNode(int id, CGeoBatchCommand* step = nullptr);

    void MakeBound() override;
    const CProjection* GetSpatialRef() const override { return arcs.GetSpatialRef(); }

    using CGeoLayer::Draw;
    std::unique_ptr<ILayerPass> Draw(const RectB& view) override;
    std::unique_ptr<ILayerPass> DrawBound(const RectB& view) override { return arcs.DrawBound(view); }
    std::unique_ptr<ILayerPass> DrawSelect(CGeoRender& render, const RectB& view) override;

    void RemoveAllSelect() override;
    int GetSelectFeatureCount() const override;
    /// Nodes come before the arcs that end there.
    Hit FindFeature(const QPoint& pixel) override;

private:
    struct Arc
    {
        int id;
        int startNode;
        int endNode;
    };

    CGeoDataSets searchArcs(const QString& condition) const;
    static std::optional<std::vector<Arc>> read(CGeoDataSets rows);
    bool remove(const std::vector<Arc>& unwanted, std::optional<int> node, CGeoBatchCommand* step);

    CGeoVectLayer arcs;
    CGeoVectLayer nodes;
    BackgroundRequest opening;
};
