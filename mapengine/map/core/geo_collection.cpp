#include "mapengine/map/core/geo_collection.h"

#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"

CGeoCollection::CGeoCollection(const CGeoCollection& other) : CFeature(other)
{
    members.reserve(other.members.size());
    for (const auto& member : other.members)
        members.push_back(member->Clone());
}

CGeoCollection& CGeoCollection::operator=(const CGeoCollection& other)
{
    return *this = CGeoCollection(other);
}

const CFeature* CGeoCollection::GetSubFeature(int index) const
{
    return index >= 0 && index < GetFeatureCount() ? members[size_t(index)].get() : nullptr;
}

void CGeoCollection::AddFeature(std::unique_ptr<CFeature> member)
{
    members.push_back(std::move(member));
    geometryChanged();
}

void CGeoCollection::CopyFeature(const CFeature& feature)
{
    if (const auto* collection = dynamic_cast<const CGeoCollection*>(&feature)) {
        // By index: the collection may be this one.
        for (size_t i = 0, count = collection->members.size(); i < count; ++i)
            AddFeature(collection->members[i]->Clone());
    } else {
        AddFeature(feature.Clone());
    }
}

void CGeoCollection::RemoveAllFeatures()
{
    members.clear();
    geometryChanged();
}

std::unique_ptr<CGeoCollection> CGeoCollection::MergeFeature(const CFeature& first, const CFeature& second)
{
    const auto bothAre = [&](FeatureType single, FeatureType multi) {
        return (first.GetType() == single || first.GetType() == multi) &&
               (second.GetType() == single || second.GetType() == multi);
    };
    std::unique_ptr<CGeoCollection> merged;
    if (bothAre(FeatureType::Polygon, FeatureType::MultiPolygon))
        merged = std::make_unique<CGeoMultiPolygon>();
    else if (bothAre(FeatureType::PolyLine, FeatureType::MultiPolyline))
        merged = std::make_unique<CGeoMultiPolyline>();
    else if (bothAre(FeatureType::Point, FeatureType::MultiPoint))
        merged = std::make_unique<CGeoMultiPoint>();
    else
        merged = std::make_unique<CGeoCollection>();
    merged->CopyFeature(first);
    merged->CopyFeature(second);
    return merged;
}

void CGeoCollection::SetGraphID(int newId)
{
    CFeature::SetGraphID(newId);
    for (const auto& member : members)
        member->SetGraphID(newId);
}

void CGeoCollection::SetLabel(const QString& text)
{
    CFeature::SetLabel(text);
    for (const auto& member : members)
        member->SetLabel(text);
}

void CGeoCollection::SetLabel2(const QString& text)
{
    CFeature::SetLabel2(text);
    for (const auto& member : members)
        member->SetLabel2(text);
}

std::optional<PointD> CGeoCollection::GetCenter() const
{
    return members.empty() ? std::nullopt : members.front()->GetCenter();
}

bool CGeoCollection::IsPtIn(const PointD& point) const
{
    return std::any_of(members.begin(), members.end(),
                       [&point](const auto& member) { return member->IsPtIn(point); });
}

bool CGeoCollection::RectCross(const RectB& box) const
{
    return std::any_of(members.begin(), members.end(),
                       [&box](const auto& member) { return member->RectCross(box); });
}

std::optional<CFeature::Nearest> CGeoCollection::ClosestPoints(const PointD& point) const
{
    std::optional<Nearest> nearest;
    for (const auto& member : members) {
        const auto candidate = member->ClosestPoints(point);
        if (!candidate && member->IsPtIn(point))
            return std::nullopt;
        if (candidate && (!nearest || point.Distance2(candidate->point) < point.Distance2(nearest->point)))
            nearest = candidate;
    }
    return nearest;
}

void CGeoCollection::ForEachVertex(const std::function<void(const PointD&)>& visit) const
{
    for (const auto& member : members)
        member->ForEachVertex(visit);
}

std::optional<PointD> CGeoCollection::UpdatePoint(int index, const PointD& point)
{
    for (const auto& member : members) {
        int count = 0;
        member->ForEachVertex([&count](const PointD&) { ++count; });
        if (index < count) {
            geometryChanged();
            return member->UpdatePoint(index, point);
        }
        index -= count;
    }
    return std::nullopt;
}

void CGeoCollection::ConvertPoints(const std::function<PointD(const PointD&)>& convert)
{
    CFeature::ConvertPoints(convert);
    for (const auto& member : members)
        member->ConvertPoints(convert);
}

RectB CGeoCollection::makeEnvelope() const
{
    RectB envelope;
    for (const auto& member : members)
        envelope.UionBox(member->GetEnvelope());
    return envelope;
}

void CGeoCollection::addTo(CGeometryGraph& graph) const
{
    for (const auto& member : members)
        member->addTo(graph);
}

void CGeoCollection::writeAnchor(ByteWriter& writer) const
{
    for (const auto& member : members)
        member->writeAnchor(writer);
}

void CGeoCollection::readAnchor(ByteReader& reader)
{
    for (const auto& member : members)
        member->readAnchor(reader);
}

qsizetype CGeoCollection::anchorSize() const
{
    qsizetype size = 0;
    for (const auto& member : members)
        size += member->anchorSize();
    return size;
}

double CGeoMultiPolyline::GetLength() const
{
    double length = 0;
    for (int i = 0; i < GetFeatureCount(); ++i) {
        if (const auto* line = dynamic_cast<const CGeoPolyLine*>(GetSubFeature(i)))
            length += line->GetLength();
    }
    return length;
}

double CGeoMultiPolygon::GetArea() const
{
    double area = 0;
    for (int i = 0; i < GetFeatureCount(); ++i) {
        if (const auto* polygon = dynamic_cast<const CGeoPolygon*>(GetSubFeature(i)))
            area += polygon->GetArea();
    }
    return area;
}

template <typename Multi>
static std::unique_ptr<CFeature> asMulti(const CFeature& single)
{
    auto multi = std::make_unique<Multi>();
    multi->CopyFeature(single);
    return multi;
}

std::unique_ptr<CFeature> AsKind(const CFeature& feature, FeatureType wanted)
{
    const FeatureType own = feature.GetType();
    if (wanted == FeatureType::None || own == wanted)
        return feature.Clone();
    std::unique_ptr<CFeature> copy;
    if (own == FeatureType::Point && wanted == FeatureType::MultiPoint)
        copy = asMulti<CGeoMultiPoint>(feature);
    else if (own == FeatureType::PolyLine && wanted == FeatureType::MultiPolyline)
        copy = asMulti<CGeoMultiPolyline>(feature);
    else if (own == FeatureType::Polygon && wanted == FeatureType::MultiPolygon)
        copy = asMulti<CGeoMultiPolygon>(feature);
    else {
        const auto* parts = dynamic_cast<const CGeoCollection*>(&feature);
        if (!parts || parts->GetFeatureCount() != 1 || parts->GetSubFeature(0)->GetType() != wanted)
            return nullptr;
        copy = parts->GetSubFeature(0)->Clone();
    }
    copy->symbolStyle = feature.symbolStyle;
    copy->labelInfo = feature.labelInfo;
    copy->zLevel = feature.zLevel;
    return copy;
}
