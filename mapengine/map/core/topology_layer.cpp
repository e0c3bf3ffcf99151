#include "mapengine/map/core/topology_layer.h"

#include <QRegularExpression>

#include "mapengine/map/core/data_instances.h"
#include "mapengine/map/core/data_stores.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polyline.h"
#include "mapengine/map/editing/edit_commands.h"

using namespace Qt::StringLiterals;

namespace {

/// Draws one after the other.
class SeriesPass : public ILayerPass
{
public:
    static std::unique_ptr<ILayerPass> Of(std::unique_ptr<ILayerPass> first,
                                          std::unique_ptr<ILayerPass> second)
    {
        if (!first || !second)
            return first ? std::move(first) : std::move(second);
        return std::make_unique<SeriesPass>(std::move(first), std::move(second));
    }
    SeriesPass(std::unique_ptr<ILayerPass> first, std::unique_ptr<ILayerPass> second)
        : first(std::move(first)), second(std::move(second))
    {
    }

    bool IsReady() const override { return current->IsReady(); }
    void Begin() override
    {
        current = first.get();
        current->Begin();
    }
    bool Step() override
    {
        if (current->Step())
            return true;
        if (current == second.get())
            return false;
        current = second.get();
        current->Begin();
        return true;
    }

private:
    std::unique_ptr<ILayerPass> first;
    std::unique_ptr<ILayerPass> second;
    ILayerPass* current = first.get();
};

struct Half
{
    QString source;
    QString dataset;
};

/// Where arcs and nodes lie; nothing for what can't be a network.
std::optional<std::pair<Half, Half>> halvesOf(const QString& source, const QString& dataset)
{
    // The name becomes a part of queries.
    static const QRegularExpression plain(u"^\\w*$"_s, QRegularExpression::UseUnicodePropertiesOption);
    const QString connection = CDataInstanceMgr::GetDataInstanceMgr().GetConnection(source);
    if ((connection != source || source.endsWith(u".dbx"_s, Qt::CaseInsensitive) ||
         source.startsWith(u"NetData="_s, Qt::CaseInsensitive)) &&
        plain.match(dataset).hasMatch())
        return {{{source, dataset + u"_ARC"_s}, {source, dataset + u"_NODE"_s}}};
    if (source.endsWith(u".ssa"_s, Qt::CaseInsensitive))
        return {{{source, u"maindata"_s}, {source.chopped(4) + u"_n.ssn"_s, u"maindata"_s}}};
    return {};
}

} // namespace

CQuillonLayer::CQuillonLayer(CGeoMap& map, const QString& name)
    : CGeoLayer(map, name, LayerType::Topology), arcs(map, u"arc"_s), nodes(map, u"node"_s)
{
}

bool CQuillonLayer::Open(const QString& source, const QString& dataset)
{
    setSource(source, dataset);
    arcs.SetDataProvider(nullptr);
    nodes.SetDataProvider(nullptr);
    MakeBound();
    const auto halves = halvesOf(source, dataset);
    if (!halves) {
        TellError(u"\"%1\" in \"%2\" cannot be a network"_s.arg(dataset,
                                                                CDataInstanceMgr::WithoutPassword(source)));
        return false;
    }
    struct Opened
    {
        std::shared_ptr<CGeoDataProvider> arcs, nodes;
        QString error;
    };
    opening.start(
        [halves = *halves, flag = int(inMemory), dataset = arcs.GetHistory().Now()] {
            const auto open = [&](const Half& half, QString& error) {
                return OpenWhile([&dataset] { return !dataset.expired(); }, half.source, half.dataset, flag,
                                 error);
            };
            Opened result;
            result.arcs = open(halves.first, result.error);
            if (result.arcs)
                result.nodes = open(halves.second, result.error);
            return result;
        },
        [this, source, dataset, halves = *halves](const Opened& result) {
            if (result.nodes) {
                setSource(source, dataset);
                arcs.SetDataProvider(result.arcs, halves.first.source, halves.first.dataset);
                nodes.SetDataProvider(result.nodes, halves.second.source, halves.second.dataset);
                MakeBound();
                MapProjUpdate();
            }
            opened(result.error);
        });
    return true;
}

void CQuillonLayer::MakeBound()
{
    arcs.MakeBound();
    nodes.MakeBound();
    bound = arcs.GetBound();
}

// Searching

CGeoDataSets CQuillonLayer::searchArcs(const QString& condition) const
{
    return arcs.SearchBySql(u"select * from %1 where "_s.arg(arcs.GetDsName()) + condition);
}

CGeoDataSets CQuillonLayer::SearchArcByStartNode(int node) const
{
    return searchArcs(u"Snode = %1"_s.arg(node));
}

CGeoDataSets CQuillonLayer::SearchArcByEndNode(int node) const
{
    return searchArcs(u"Enode = %1"_s.arg(node));
}

CGeoDataSets CQuillonLayer::SearchArcByNode(int node) const
{
    return searchArcs(u"Snode = %1 or Enode = %1"_s.arg(node));
}

CGeoDataSets CQuillonLayer::GetArc(int startNode, int endNode) const
{
    return searchArcs(u"Snode = %1 and Enode = %2"_s.arg(startNode).arg(endNode));
}

std::optional<PointD> CQuillonLayer::GetNodeById(int id) const
{
    CGeoDataSets rows = nodes.SearchByFsId(id);
    const auto* node = dynamic_cast<const CGeoPoint*>(rows.GetNext());
    return node ? std::optional(node->GetPosition()) : std::nullopt;
}

int CQuillonLayer::GetNodeByCoord(const PointD& place) const
{
    if (!nodes.GetDataProvider())
        return -1;
    CGeoDataSets rows = nodes.GetDataProvider()->QueryDataByBound(RectB(place, place), QStringList());
    while (const CFeature* feature = rows.GetNext()) {
        const auto* node = dynamic_cast<const CGeoPoint*>(feature);
        if (node && node->GetPosition() == place)
            return node->GetGraphID();
    }
    return -1;
}

// Editing

/// None when the search failed, which says nothing about the network.
std::optional<std::vector<CQuillonLayer::Arc>> CQuillonLayer::read(CGeoDataSets rows)
{
    std::vector<Arc> found;
    while (rows.FetchNext())
        found.push_back({rows.GetFeatureId(), int(rows.GetFeildInt(rows.GetFeildIndex(u"Snode"))),
                         int(rows.GetFeildInt(rows.GetFeildIndex(u"Enode")))});
    return rows && rows.GetError().isEmpty() ? std::optional(found) : std::nullopt;
}

bool CQuillonLayer::AddArc(CGeoPolyLine& arc, int startNode, int endNode, bool skip, CGeoBatchCommand* step)
{
    if (skip)
        return true;
    const auto same = read(GetArc(startNode, endNode));
    if (!same || !same->empty())
        return false;
    if (!arcs.AddFeature(arc, {{u"Snode"_s, FeildType::Integer, qint64(startNode)},
                               {u"Enode"_s, FeildType::Integer, qint64(endNode)}})) {
        arcs.TellError(arcs.GetDataProvider()->GetError());
        return false;
    }
    bound = arcs.GetBound();
    if (step)
        step->AddCmd(std::make_unique<CGeoInsertCommand>(arcs, arc.GetGraphID()));
    return true;
}

bool CQuillonLayer::DeleteArc(int id, CGeoBatchCommand* step)
{
    const auto arc = read(arcs.SearchByFsId(id));
    return arc && !arc->empty() && remove(*arc, {}, step);
}

bool CQuillonLayer::DeleteNode(int id, CGeoBatchCommand* step)
{
    const auto ending = read(SearchArcByNode(id));
    return ending && remove(*ending, id, step);
}

/// Removes arcs, perhaps the node at which they end, and the nodes that have no arc then.
bool CQuillonLayer::remove(const std::vector<Arc>& unwanted, std::optional<int> node, CGeoBatchCommand* step)
{
    auto done = std::make_unique<CGeoBatchCommand>();
    const auto removeFrom = [&done](CGeoVectLayer& layer, int id) {
        auto command = std::make_unique<CGeoDeleteCommand>(layer, id);
        const bool removed = command->Redo();
        if (removed)
            done->AddCmd(std::move(command));
        return removed;
    };
    const auto removeAll = [&] {
        std::set<int> ends;
        for (const Arc& arc : unwanted) {
            if (!removeFrom(arcs, arc.id))
                return false;
            ends.insert({arc.startNode, arc.endNode});
        }
        if (node && !removeFrom(nodes, *node))
            return false;
        for (const int end : ends) {
            const auto others = read(SearchArcByNode(end));
            if (!others || (others->empty() && !removeFrom(nodes, end)))
                return false;
        }
        return true;
    };
    if (!removeAll()) {
        done->Undo();
        return false;
    }
    if (step)
        step->AddCmd(std::move(done));
    return true;
}

// On the map

std::unique_ptr<ILayerPass> CQuillonLayer::Draw(const RectB& view)
{
    const bool crosses = arcs.IsSelfCross() || arcs.IsEatchCross();
    auto roads = SeriesPass::Of(arcs.visible && crosses ? DrawBound(view) : nullptr,
                                arcs.visible ? arcs.Draw(view) : nullptr);
    return SeriesPass::Of(std::move(roads), nodes.visible ? nodes.Draw(view) : nullptr);
}

std::unique_ptr<ILayerPass> CQuillonLayer::DrawSelect(CGeoRender& render, const RectB& view)
{
    return SeriesPass::Of(arcs.DrawSelect(render, view), nodes.DrawSelect(render, view));
}

void CQuillonLayer::RemoveAllSelect()
{
    arcs.RemoveAllSelect();
    nodes.RemoveAllSelect();
}

int CQuillonLayer::GetSelectFeatureCount() const
{
    return arcs.GetSelectFeatureCount() + nodes.GetSelectFeatureCount();
}

CGeoLayer::Hit CQuillonLayer::FindFeature(const QPoint& pixel)
{
    for (CGeoVectLayer* half : {&nodes, &arcs}) {
        if (const Hit hit = half->visible ? half->FindFeature(pixel) : Hit())
            return hit;
    }
    return {};
}
