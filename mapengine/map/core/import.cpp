// How the features of one dataset are copied into another one.

#include <atomic>

#include "mapengine/map/core/data_provider.h"
#include "mapengine/map/core/free_names.h"
#include "mapengine/map/core/geo_collection.h"
#include "mapengine/projection/coord_convert.h"

using namespace Qt::StringLiterals;

namespace {

/// Where a source keeps what belongs into each field of a target, -1 for nowhere. Files cut long names,
/// databases have columns of their own; SQL Server's datasets have a Z before those of bytes.
std::vector<int> placesOf(const CGeoFeildList& targets, const CGeoFeildList& sources)
{
    // These lists keep the order of the originals, so a place found under a changed name is also
    // the place in the source.
    const CGeoFeildList shortTargets = WithShortNames(targets), shortSources = WithShortNames(sources),
                        plainSources = WithPlainNames(sources);
    const CGeoFeildList renamed[] = {WithFreeNames(sources), WithMapInfoNames(sources),
                                     WithFreeNames(plainSources), WithMapInfoNames(plainSources),
                                     WithShortNames(plainSources)};
    std::vector<int> places;
    for (size_t i = 0; i < targets.size(); ++i) {
        const QString& name = targets[i].name;
        // The name as it stands goes first, then shortened forms from either side, then the other
        // renamings. The first hit wins, so a looser match can't displace a closer one.
        int place = GetFeildIndex(sources, name);
        if (place < 0)
            place = GetFeildIndex(shortSources, name);
        if (place < 0)
            place = GetFeildIndex(sources, shortTargets[i].name);
        for (const CGeoFeildList& known : renamed) {
            if (place < 0)
                place = GetFeildIndex(known, name);
        }
        if (place < 0 && targets[i].type == FeildType::Blob) {
            // A field PHOTO of bytes is looked for as ZPHOTO, and a field ZPHOTO also as PHOTO.
            place = GetFeildIndex(sources, u'Z' + name);
            if (place < 0 && name.startsWith(u'Z', Qt::CaseInsensitive))
                place = GetFeildIndex(sources, name.sliced(1));
        }
        places.push_back(place);
    }
    return places;
}

/// A copy, put together on the GUI thread to run on another one.
struct Copy
{
    CopySource source;
    std::function<std::shared_ptr<IFeatureWriter>(QString&)> openTarget;
    // Serves only to work out the percentage.
    int total;
    FeatureType kind;
    CGeoFeildList fields; ///< of the target
    QString from;         ///< coordinate systems; empty where there is none
    QString to;
    std::function<void(int)> progress;
    // Expires once the provider drops or replaces its importWanted, which ends the copy.
    std::weak_ptr<bool> wanted;

    ImportResult run() const
    {
        ImportResult result;
        // The source is opened before the target, so a source that fails leaves the target alone.
        CGeoDataSets rows = source(result.error);
        if (!result.error.isEmpty())
            return result;
        const auto writer = openTarget(result.error);
        if (!writer)
            return result;
        std::unique_ptr<CCoordConvert> convert;
        // Where either side has no coordinate system, the coordinates are copied unchanged.
        if (!from.isEmpty() && !to.isEmpty()) {
            bool failed = false;
            convert = CCoordConvert::Create(*CProjection::CreateProjection(from),
                                            *CProjection::CreateProjection(to), &failed);
            if (failed) {
                result.error = u"no way from one coordinate system to the other"_s;
                return result;
            }
        }

        const std::vector<int> places = placesOf(fields, rows.GetFeildList());
        int passed = 0;
        while (rows.FetchNext()) {
            if (wanted.expired())
                return result; // without Finish nothing lasts
            // Progress is reported at rows 1, 1001, 2001 and so on, to spare the GUI thread.
            // Refused rows count as passed too.
            if (passed++ % 1000 == 0)
                report(passed);
            const CFeature* feature = rows.GetCur();
            if (!feature) {
                writer->Refuse(u"no shape that can be shown"_s);
                continue;
            }
            auto copy = AsKind(*feature, kind);
            if (!copy) {
                writer->Refuse(u"another kind of geometry"_s);
                continue;
            }
            if (convert) {
                bool shown = true;
                copy->ConvertPoints([&](PointD point) {
                    // Convert comes first in the condition, so every point is converted even after
                    // one has failed; a single failure refuses the whole feature.
                    shown = convert->Convert(point) && shown;
                    return point;
                });
                if (!shown) {
                    writer->Refuse(u"outside of the coordinate system"_s);
                    continue;
                }
            }
            // The number from the source must not come along into the target.
            copy->SetGraphID(-1);
            std::vector<FieldAttrib> values;
            for (size_t i = 0; i < places.size(); ++i) {
                // Fields without a place in the source are left out of the values, not written as
                // empty ones.
                if (places[i] >= 0)
                    values.push_back({fields[i].name, fields[i].type, rows.GetFeildValue(places[i])});
            }
            writer->Insert(std::move(copy), std::move(values));
        }
        // The loop also ends when reading fails, so the error has to be looked at before Finish
        // makes the rows last.
        result.error = rows.GetError();
        if (!result.error.isEmpty())
            return result; // half a copy would be in the way of the next one
        const QString failure = writer->Finish();
        // Asked after Finish, so that all refusals up to then are in the count. Of 1000 rows with
        // 3 refused, 997 are copied.
        result.refused = writer->GetRefused();
        result.reason = writer->GetReason();
        result.copied = passed - result.refused;
        // When Finish fails, nothing counts as copied, though the refusals are still told.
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
        // The call may run after this copy is gone, so it captures values and not this. The
        // product is made in 64 bits, as 100 times some 21 million rows overflows an int. Row 1001
        // of 4000 gives 25; the limits cover a total of 0 and more rows than were counted.
        callOnGuiThread([progress = progress, wanted = wanted,
                         percent = int(std::min(passed * qint64(100) / std::max(total, 1), qint64(100)))] {
            // The import may have been dropped while this call was waiting.
            if (!wanted.expired())
                progress(percent);
        });
    }
};

} // namespace

// Gathers all that the copy needs from both providers here, so that the other thread works on its
// own values.
void CGeoDataProvider::Import(CGeoDataProvider& source, std::function<void(int)> progress,
                              std::function<void(const ImportResult&)> done)
{
    const CopyTarget target = copyTarget();
    const CopySource from = source.copySource();
    if (!target.open || !from) {
        ImportResult refused;
        refused.error = u"not supported by this kind of dataset"_s;
        // In this case done is called before Import returns.
        done(refused);
        return;
    }
    // Replacing the pointer also expires the one an earlier copy watches, so that copy stops at
    // its next row.
    importWanted = std::make_shared<bool>(true);
    const int total = source.GetFeatureCount();
    importing.start([copy = Copy{from, target.open, total, GetDataType(), GetFeildList(),
                                 DefinitionOf(source.GetSpatialRef()), DefinitionOf(GetSpatialRef()),
                                 progress, importWanted}] { return copy.run(); },
                    [total, progress, done, taken = target.taken](const ImportResult& result) {
                        // The target takes over the new rows before done is told, and only after
                        // success.
                        if (result.error.isEmpty())
                            taken();
                        // The last report from the copy is usually below 100, as it comes with
                        // every thousandth row only.
                        if (total > 0 && progress && result.error.isEmpty())
                            progress(100);
                        done(result);
                    });
}
