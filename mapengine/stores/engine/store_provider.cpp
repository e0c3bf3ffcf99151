#include "mapengine/stores/engine/store_provider.h"

#include <span>

#include <QRegularExpression>
#include <QTimer>

#include "mapengine/map/core/log_center.h"
#include "mapengine/stores/engine/store_cursor.h"
#include "support/base/long_wait.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// All of it or nothing.
void inStep(IDataset& dataset, const std::function<void()>& work)
{
    dataset.BeginStep();
    try {
        work();
    } catch (const StoreError&) {
        dataset.EndStep(false);
        throw;
    }
    dataset.EndStep(true);
}

/// Puts the features of a copy into a dataset, over a connection of its own. They go there many at a time,
/// and one by one where some are refused.
class StoreWriter : public IFeatureWriter
{
public:
    explicit StoreWriter(std::shared_ptr<IDataset> dataset) : dataset(std::move(dataset)) {}
    ~StoreWriter() override
    {
        if (open)
            attempt([this] { dataset->Rollback(); });
    }

    void Insert(std::unique_ptr<CFeature> feature, std::vector<FieldAttrib> values) override
    {
        constexpr size_t many = 200;
        features.push_back({std::move(feature), std::move(values)});
        if (features.size() >= many)
            write();
    }
    QString Finish() override
    {
        write();
        return lost.isEmpty() && std::exchange(open, false) ? attempt([this] { dataset->Commit(); }) : lost;
    }

private:
    void write()
    {
        const auto some = std::exchange(features, {});
        if (some.empty() || !lost.isEmpty())
            return;
        if (!open)
            lost = attempt([this] { dataset->Begin(); });
        open = lost.isEmpty();
        bool atOnce = false;
        if (!open || (step([&] { atOnce = dataset->InsertMany(some); }).isEmpty() && atOnce))
            return;
        for (const StoredFeature& each : some) {
            if (const QString why = step([&] { dataset->Insert(*each.feature, each.values); });
                !why.isEmpty())
                Refuse(why);
        }
    }
    QString step(const std::function<void()>& work)
    {
        return attempt([&] { inStep(*dataset, work); });
    }
    QString attempt(const std::function<void()>& work)
    {
        try {
            work();
            return {};
        } catch (const StoreError& error) {
            const QString why = error.text.isEmpty() ? u"refused"_s : error.text;
            if (error.lost)
                lost = why;
            return why;
        }
    }

    std::shared_ptr<IDataset> dataset;
    std::vector<StoredFeature> features;
    bool open = false;
    QString lost; ///< why nothing more can be written
};

/// An edit that was given to be saved comes before a copy, which would miss it, or cost it in files.
void waitFor(const std::shared_future<void>& saved)
{
    const LongWait wait;
    if (saved.valid())
        saved.wait();
}

} // namespace

StoreProvider::StoreProvider(std::shared_ptr<StoreThread> thread, std::shared_ptr<IDataset> dataset,
                             const DatasetInfo& info)
    : thread(std::move(thread)),
      dataset(std::move(dataset)),
      info(info),
      projection(CProjection::CreateProjection(info.system)),
      self(std::make_shared<StoreProvider*>(this))
{
    history = this->thread->history;
}

StoreProvider::~StoreProvider()
{
    if (IsEditing())
        CancelEdit();
    // It ends where it has lived.
    thread->Post([own = std::move(dataset)](StoreThread::Task&) mutable {
        own.reset();
        return true;
    });
}

bool StoreProvider::fail(const QString& why)
{
    error = why;
    return false;
}

QString StoreProvider::notEditing()
{
    return u"not being edited"_s;
}

bool StoreProvider::run(StoreThread::Work work)
{
    answered = thread->Run(std::move(work));
    if (answered)
        return true;
    // Nobody waits for it again before it has answered: so it is asked something.
    later([](IDataset&) {}, {});
    return fail(u"the store does not answer"_s);
}

bool StoreProvider::step(Change change)
{
    // In an edit the step can still be taken back when nobody waits for it any more. Otherwise it must last
    // before anybody hears that it is done.
    struct Result
    {
        std::mutex mutex;
        QString error;
    };
    const auto result = std::make_shared<Result>();
    const bool answered = run([dataset = dataset, result, change = std::move(change),
                               inEdit = IsEditing()](StoreThread::Task& task) {
        try {
            dataset->BeginStep();
            try {
                change(*dataset);
            } catch (const StoreError&) {
                dataset->EndStep(false);
                throw;
            }
            dataset->EndStep(inEdit ? task.Finish() : !task.IsDropped());
            return true;
        } catch (const StoreError& failure) {
            const std::lock_guard lock(result->mutex);
            result->error = failure.text.isEmpty() ? u"refused"_s : failure.text;
            return !failure.lost;
        }
    });
    if (!answered)
        return false;
    const std::lock_guard lock(result->mutex);
    if (!result->error.isEmpty())
        return fail(result->error);
    ++changes;
    return true;
}

void StoreProvider::later(Change change, StoreAnswer done)
{
    thread->Post([dataset = dataset, change = std::move(change), done = std::move(done),
                  self = std::weak_ptr(self), before = changes](StoreThread::Task&) {
        QString failure;
        bool lost = false;
        std::optional<DatasetInfo> now;
        const auto attempt = [&](const std::function<void()>& work) {
            try {
                work();
            } catch (const StoreError& error) {
                if (failure.isEmpty())
                    failure = error.text.isEmpty() ? u"refused"_s : error.text;
                lost = error.lost;
            }
        };
        attempt([&] { change(*dataset); });
        const QString ownFailure = failure; // what is read afterwards doesn't undo it
        if (!lost)
            attempt([&] { now = dataset->Describe(); });
        callOnGuiThread([failure = ownFailure, now, lost, done, self, before] {
            const auto provider = self.lock();
            if (provider && now && (*provider)->changes == before)
                (*provider)->renew(*now);
            if (provider && lost)
                (*provider)->readWhenBack();
            if (provider && done)
                done(failure);
            else if (!failure.isEmpty())
                CLogCenter::GetInstance().WriteLog(failure);
        });
        return !lost;
    });
}

void StoreProvider::renew(const DatasetInfo& now)
{
    if (now.system != info.system)
        projection = CProjection::CreateProjection(now.system);
    info = now;
}

void StoreProvider::readWhenBack()
{
    if (std::exchange(isAway, true))
        return;
    QTimer::singleShot(1s, [self = std::weak_ptr(self)] {
        if (const auto provider = self.lock()) {
            (*provider)->isAway = false;
            (*provider)->later([](IDataset&) {}, {});
        }
    });
}

// What the dataset is

bool StoreProvider::SetSpatialRef(const QString& definition)
{
    auto wanted = CProjection::CreateProjection(definition);
    if (!wanted && !definition.isEmpty())
        return fail(u"unknown coordinate system"_s);
    if (!step([definition](IDataset& data) { data.SetSystem(definition); }))
        return false;
    info.system = definition;
    projection = std::move(wanted);
    return true;
}

bool StoreProvider::AddFeild(const CFeildDef& field)
{
    return changeFields([field](IDataset& data) { return data.AddFeild(field); });
}

bool StoreProvider::DeleteFeild(const QString& name)
{
    return changeFields([name](IDataset& data) { return data.DeleteFeild(name); });
}

bool StoreProvider::changeFields(std::function<CGeoFeildList(IDataset&)> change)
{
    const auto fields = std::make_shared<CGeoFeildList>();
    if (!step([fields, change = std::move(change)](IDataset& data) { *fields = change(data); }))
        return false;
    info.fields = *fields;
    return true;
}

// Queries

CGeoDataSets StoreProvider::find(StoreCursor::Request request) const
{
    return CGeoDataSets(std::make_unique<StoreCursor>(thread, dataset, std::move(request)));
}

CGeoDataSets StoreProvider::QueryDataByBound(const RectB& box, const std::optional<QStringList>& fields,
                                             const QString& condition)
{
    StoreCursor::Request request;
    request.kept = kept;
    request.query.box = box;
    request.query.condition = condition;
    if (fields) {
        request.query.fields.emplace();
        for (const QString& field : *fields) {
            if (GetFeildIndex(info.fields, field) >= 0)
                *request.query.fields << field;
        }
    }
    return find(request);
}

CGeoDataSets StoreProvider::QueryByFeature(const CFeature& shape, SearchTypeConstants relation,
                                           const QString& condition)
{
    StoreCursor::Request request;
    if (relation != CRelateOp::Disjoint)
        request.query.box = shape.GetEnvelope();
    request.query.condition = condition;
    request.shape = shape.Clone();
    request.relation = relation;
    return find(request);
}

CGeoDataSets StoreProvider::QueryDataBySql(const QString& sql)
{
    StoreCursor::Request request;
    request.query.sql = sql;
    return find(request);
}

/// What does more than read is part of an edit, or one of its own.
static bool onlyReads(const QString& sql)
{
    static const QRegularExpression reading(
        u"^[\\s(]*(SELECT|VALUES|EXPLAIN|PRAGMA|SHOW|WITH(?!.*\\b(INSERT|UPDATE|DELETE|MERGE)\\b))\\b"_s,
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    return reading.match(sql).hasMatch();
}

CGeoDataSets StoreProvider::QueryAttribute(const QString& sql)
{
    StoreCursor::Request request;
    request.query.sql = sql;
    request.query.withShapes = false;
    request.query.changes = !onlyReads(sql);
    changes += int(request.query.changes);
    return find(request);
}

CGeoDataSets StoreProvider::GetFeatureById(const std::vector<int>& ids)
{
    StoreCursor::Request request;
    request.query.ids = ids;
    return find(request);
}

CGeoDataSets StoreProvider::FetchAll()
{
    return find({});
}

std::vector<int> StoreProvider::GetAllFeatureId()
{
    StoreCursor::Request request;
    request.query.fields.emplace();
    request.query.withShapes = false;
    CGeoDataSets rows = find(request);
    std::vector<int> ids;
    while (rows.FetchNext())
        ids.push_back(rows.GetFeatureId());
    if (rows.GetError().isEmpty())
        return ids;
    error = rows.GetError();
    return {};
}

// Edits

bool StoreProvider::BeginTrans()
{
    if (info.onlyGrows && isImporting()) // which would replace the files, and the edit could not be saved
        return fail(u"features are being copied into the dataset"_s);
    // Not a step, which could not be begun before.
    const auto failure = std::make_shared<QString>();
    const bool answered = run([dataset = dataset, failure](StoreThread::Task& task) {
        try {
            dataset->Begin();
            if (!task.Finish())
                dataset->Leave();
            return true;
        } catch (const StoreError& error) {
            if (!task.IsDropped())
                *failure = error.text.isEmpty() ? u"refused"_s : error.text;
            return !error.lost;
        }
    });
    changesBefore = changes;
    return answered && (failure->isEmpty() || fail(*failure));
}

void StoreProvider::CommitTrans(StoreAnswer done)
{
    // The program waits for it when it ends: for as long as the promise is there.
    const auto promise = std::make_shared<std::promise<void>>();
    saved = promise->get_future().share();
    runAtOnce([ended = saved] { ended.wait(); });
    later([promise](IDataset& data) { data.Commit(); }, std::move(done));
}

bool StoreProvider::RollbackTrans()
{
    const bool changed = changes != changesBefore;
    later([changed](IDataset& data) { changed ? data.Rollback() : data.Leave(); }, {});
    return changed;
}

CGeoDataProvider::Edits StoreProvider::GetEdits() const
{
    if (!IsEditing())
        return Edits::None;
    return info.onlyGrows ? Edits::Additions : Edits::All;
}

bool StoreProvider::InsertElement(CFeature& feature, const std::vector<FieldAttrib>& values)
{
    const auto id = std::make_shared<int>(-1);
    if (!edit([id, values, copy = std::shared_ptr<CFeature>(feature.Clone())](IDataset& data) {
            *id = data.Insert(*copy, values);
        }))
        return false;
    feature.SetGraphID(*id);
    ++info.count;
    info.bound.UionBox(feature.GetEnvelope());
    return true;
}

bool StoreProvider::UpdateFeature(const CFeature& feature)
{
    if (!edit([copy = std::shared_ptr<CFeature>(feature.Clone())](IDataset& data) { data.Update(*copy); }))
        return false;
    info.bound.UionBox(feature.GetEnvelope());
    return true;
}

bool StoreProvider::UpdateAttribute(int id, const std::vector<FieldAttrib>& values)
{
    return edit([id, values](IDataset& data) { data.UpdateAttribute(id, values); });
}

std::vector<int> StoreProvider::RemoveFeatures(const std::vector<int>& ids)
{
    if (!IsEditing()) {
        fail(notEditing());
        return {};
    }
    std::vector<int> removed;
    constexpr size_t most = 500;
    size_t atOnce = most; // fewer where some are refused
    for (size_t next = 0; next < ids.size();) {
        const auto first = ids.begin() + qsizetype(next);
        const std::vector<int> some(first, first + qsizetype(std::min(atOnce, ids.size() - next)));
        if (step([some](IDataset& data) { data.Remove(some); })) {
            removed.insert(removed.end(), some.begin(), some.end());
            next += some.size();
            atOnce = std::min(2 * atOnce, most);
        } else if (!answered) {
            break;
        } else if (some.size() > 1) {
            atOnce = std::max(some.size() / 8, size_t(1));
        } else {
            ++next;
        }
    }
    info.count -= int(removed.size());
    return removed;
}

bool StoreProvider::RestoreFeatures(const std::vector<StoredFeature>& features)
{
    constexpr size_t most = 200;
    std::vector<int> restored;
    while (restored.size() < features.size()) {
        const auto part = std::span(features)
                              .subspan(restored.size())
                              .first(std::min(most, features.size() - restored.size()));
        const bool done = edit([some = std::vector(part.begin(), part.end())](IDataset& data) {
            if (data.InsertMany(some))
                return;
            for (const StoredFeature& each : some)
                data.Insert(*each.feature, each.values);
        });
        if (!done) {
            RemoveFeatures(restored);
            return false;
        }
        for (const StoredFeature& each : part) {
            restored.push_back(each.feature->GetGraphID());
            info.bound.UionBox(each.feature->GetEnvelope());
        }
        info.count += int(part.size());
    }
    return true;
}

bool StoreProvider::RemoveAll()
{
    if (!edit([](IDataset& data) { data.RemoveAll(); }))
        return false;
    info.count = 0;
    info.bound = {};
    return true;
}

bool StoreProvider::InsertRecord(const std::vector<FieldAttrib>& values)
{
    return edit([values](IDataset& data) { data.InsertRecord(values); });
}

CGeoDataSets StoreProvider::InsertRecordWithId(const QString& columns, const QString& sql)
{
    StoreCursor::Request request;
    request.query.sql = sql;
    request.query.newColumns = columns;
    request.query.changes = true;
    request.query.withShapes = false;
    ++changes;
    CGeoDataSets row = find(std::move(request));
    row.FetchNext(); // the record is there also for who doesn't ask for its id
    row.Rewind();
    return row;
}

bool StoreProvider::ExecSql(const QString& sql)
{
    const bool done = step([sql](IDataset& data) { data.Execute(sql); });
    if (done && !IsEditing())
        later([](IDataset&) {}, {}); // nobody knows what has changed
    return done;
}

// What takes longer

void StoreProvider::stepLater(Change change, StoreAnswer done)
{
    ++changes;
    later([change = std::move(change)](IDataset& data) { inStep(data, [&] { change(data); }); },
          std::move(done));
}

void StoreProvider::BuildRTreeSpatialIndex(StoreAnswer done)
{
    stepLater([](IDataset& data) { data.BuildSpatialIndex(); }, std::move(done));
}

void StoreProvider::BuildBTreeAttriIndex(const QString& field, StoreAnswer done)
{
    stepLater([field](IDataset& data) { data.BuildIndex(field); }, std::move(done));
}

void StoreProvider::RemoveBTreeAttriIndex(const QString& field, StoreAnswer done)
{
    stepLater([field](IDataset& data) { data.RemoveIndex(field); }, std::move(done));
}

void StoreProvider::BuildFullTextIndex(const QString& field, StoreAnswer done)
{
    stepLater([field](IDataset& data) { data.BuildFullTextIndex(field); }, std::move(done));
}

CopySource StoreProvider::copySource(const std::optional<QStringList>& fields)
{
    StoreCursor::Request request;
    request.query.fields = fields;
    request.query.withUnreadable = true;
    if (IsEditing()) { // nobody else sees what isn't saved yet
        return [thread = thread, dataset = dataset, request](QString&) {
            return CGeoDataSets(std::make_unique<StoreCursor>(thread, dataset, request, true));
        };
    }
    return [dataset = dataset, saved = saved, request](QString& failure) {
        waitFor(saved);
        const LongWait wait; // for the connection
        try {
            const auto own = dataset->OpenAgain();
            auto ownThread = std::make_shared<StoreThread>([own] { own->Cancel(); });
            return CGeoDataSets(std::make_unique<StoreCursor>(ownThread, own, request, true));
        } catch (const StoreError& error) {
            failure = error.text;
            return CGeoDataSets();
        }
    };
}

CopyTarget StoreProvider::copyTarget()
{
    if (info.onlyGrows && IsEditing()) { // as in BeginTrans
        return {[](QString& failure) -> std::shared_ptr<IFeatureWriter> {
                    failure = u"the dataset is being edited"_s;
                    return nullptr;
                },
                [] {}};
    }
    return {[dataset = dataset, saved = saved](QString& failure) -> std::shared_ptr<IFeatureWriter> {
                waitFor(saved);
                try {
                    return std::make_shared<StoreWriter>(dataset->OpenAgain());
                } catch (const StoreError& error) {
                    failure = error.text;
                    return nullptr;
                }
            },
            [this] { later([](IDataset&) {}, {}); }};
}
