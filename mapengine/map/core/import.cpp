// How the features of one dataset are copied into another one.

#include <atomic>

#include "mapengine/map/core/data_provider.h"
#include "mapengine/map/core/geo_collection.h"
#include "mapengine/projection/coord_convert.h"

using namespace Qt::StringLiterals;

namespace {

template <typename Multi>
std::unique_ptr<CFeature> asMulti(const CFeature& single)
{
    auto multi = std::make_unique<Multi>();
    multi->CopyFeature(single);
    multi->symbolStyle = single.symbolStyle;
    multi->labelInfo = single.labelInfo;
    multi->zLevel = single.zLevel;
    return multi;
}

/// The feature as one of a wanted kind, which may be that of its only part; null when it is of another kind.
std::unique_ptr<CFeature> asKind(const CFeature& feature, FeatureType wanted)
{
    const FeatureType own = feature.GetType();
    if (wanted == FeatureType::None || own == wanted)
        return feature.Clone();
    if (own == FeatureType::Point && wanted == FeatureType::MultiPoint)
        return asMulti<CGeoMultiPoint>(feature);
    if (own == FeatureType::PolyLine && wanted == FeatureType::MultiPolyline)
        return asMulti<CGeoMultiPolyline>(feature);
    if (own == FeatureType::Polygon && wanted == FeatureType::MultiPolygon)
        return asMulti<CGeoMultiPolygon>(feature);
    const auto* parts = dynamic_cast<const CGeoCollection*>(&feature);
    if (!parts || parts->GetFeatureCount() != 1 || parts->GetSubFeature(0)->GetType() != wanted)
        return nullptr;
    auto part = parts->GetSubFeature(0)->Clone();
    part->symbolStyle = feature.symbolStyle;
    part->labelInfo = feature.labelInfo;
    part->zLevel = feature.zLevel;
    return part;
}

/// A copy, put together on the GUI thread to run on another one.
struct Copy
{
    CopySource source;
    std::function<std::shared_ptr<IFeatureWriter>(QString&)> openTarget;
    int total;
    FeatureType kind;
    CGeoFeildList fields; ///< of the target
    QString from;         ///< coordinate systems; empty where there is none
    QString to;
    std::function<void(int)> progress;
    std::weak_ptr<bool> wanted;

    ImportResult run() const
    {
        ImportResult result;
        CGeoDataSets rows = source(result.error);
        if (!result.error.isEmpty())
            return result;
        const auto writer = openTarget(result.error);
        if (!writer)
            return result;
        std::unique_ptr<CCoordConvert> convert;
        if (!from.isEmpty() && !to.isEmpty()) {
            bool failed = false;
            convert = CCoordConvert::Create(*CProjection::CreateProjection(from),
                                            *CProjection::CreateProjection(to), &failed);
            if (failed) {
                result.error = u"no way from one coordinate system to the other"_s;
                return result;
            }
        }

        std::vector<std::pair<int, CFeildDef>> common;
        for (const CFeildDef& field : fields) {
            if (const int index = rows.GetFeildIndex(field.name); index >= 0)
                common.push_back({index, field});
        }
        int passed = 0;
        while (const CFeature* feature = rows.GetNext()) {
            if (wanted.expired())
                return result; // without Finish nothing lasts
            if (passed++ % 1000 == 0)
                report(passed);
            auto copy = asKind(*feature, kind);
            if (!copy) {
                writer->Refuse(u"another kind of geometry"_s);
                continue;
            }
            if (convert) {
                bool shown = true;
                copy->ConvertPoints([&](PointD point) {
                    shown = convert->Convert(point) && shown;
                    return point;
                });
                if (!shown) {
                    writer->Refuse(u"outside of the coordinate system"_s);
                    continue;
                }
            }
            copy->SetGraphID(-1);
            std::vector<FieldAttrib> values;
            for (const auto& [index, field] : common)
                values.push_back({field.name, field.type, rows.GetFeildValue(index)});
            writer->Insert(std::move(copy), std::move(values));
        }
        result.error = rows.GetError();
        const QString failure = writer->Finish();
        result.refused = writer->GetRefused();
        result.reason = writer->GetReason();
        result.copied = passed - result.refused;
        if (!failure.isEmpty()) {
            result.copied = 0;
            result.error = failure;
        }
        return result;
    }

private:
    void report(int passed) const
    {
        if (!progress)
            return;
        callOnGuiThread(
            [progress = progress, wanted = wanted, percent = int(passed * qint64(100) / std::max(total, 1))] {
                if (!wanted.expired())
                    progress(percent);
            });
    }
};

} // namespace

void CGeoDataProvider::Import(CGeoDataProvider& source, std::function<void(int)> progress,
                              std::function<void(const ImportResult&)> done)
{
    const CopyTarget target = copyTarget();
    const CopySource from = source.copySource();
    if (!target.open || !from) {
        ImportResult refused;
        refused.error = u"not supported by this kind of dataset"_s;
        done(refused);
        return;
    }
    importWanted = std::make_shared<bool>(true);
    const auto system = [](const CGeoDataProvider& provider) {
        return provider.GetSpatialRef() ? provider.GetSpatialRef()->GetDefinition() : QString();
    };
    const int total = source.GetFeatureCount();
    importing.start([copy = Copy{from, target.open, total, GetDataType(), GetFeildList(), system(source),
                                 system(*this), progress, importWanted}] { return copy.run(); },
                    [total, progress, done, taken = target.taken](const ImportResult& result) {
                        taken();
                        if (total > 0 && progress && result.error.isEmpty())
                            progress(100);
                        done(result);
                    });
}
