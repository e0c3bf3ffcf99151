/*
 * Runs a query on the store's thread while another thread walks through the rows as they arrive.
 * The constructor posts a task that fills a shared Results through Begin, Add and End, and step
 * takes over what has been published, waiting when there is nothing new. A cursor that copies
 * takes the batches out and frees them as it goes; any other leaves them in Results, where a later
 * search in a smaller box may use them again. Everything that both threads touch lies in Results
 * under its mutex.
 */
#include "mapengine/stores/engine/store_cursor.h"

#include <deque>

#include "support/base/long_wait.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

/// Rows go over in batches, so that both threads seldom meet.
static constexpr size_t batchSize = 256;
/// More rows than that are read again rather than kept.
static constexpr size_t mostKept = 200000;

/// What the store's thread has found, for the cursor to see.
class StoreCursor::Results : public IRowSink
{
public:
    explicit Results(const Request& request)
    {
        // Without a shape there is no filter and all rows pass; with one, rows without a feature
        // are left out.
        if (request.shape)
            filter.emplace(*request.shape, request.relation);
        if (request.query.ids)
            order = request.query.ids;
    }

    // On the store's thread

    void Begin(const CGeoFeildList& newFields) override
    {
        const std::lock_guard lock(mutex);
        fields = newFields;
        begun = true;
        changed.notify_all();
    }
    bool Add(FoundRow row) override
    {
        if (row.feature)
            row.feature->GetEnvelope(); // which is computed only once: two threads may ask for it later
        if (!filter || (row.feature && filter->Matches(*row.feature)))
            found.push_back(std::move(row));
        // Counts the rows read, not those that match, so that a drop is noticed even when the
        // filter refuses everything. Of 1000 rows, batches go over after 256, 512 and 768, and End
        // brings the rest.
        if (++seen % batchSize)
            return true;
        // Rows asked for by id wait for End, since they can be sorted only when all are there.
        if (!order)
            publish();
        return !task->IsDropped();
    }
    void End(const QString& failure)
    {
        if (order)
            sort();
        // Before the lock, because publish takes the same mutex, which cannot be locked twice by
        // one thread.
        publish();
        const std::lock_guard lock(mutex);
        error = failure;
        // begun is set as well: a search can fail before Begin, and GetFeildList would go on
        // waiting for it.
        begun = done = true;
        changed.notify_all();
    }
    // True while no row has been found or handed over, which is when a failed search can start
    // again without giving rows twice.
    bool IsEmpty() const { return found.empty() && !published; }
    /// Takes the rows of a finished search that lie in a box.
    void TakeOver(std::shared_ptr<const Results> source, const RectB& box)
    {
        const std::lock_guard lock(mutex);
        fields = source->fields;
        for (const FoundRow* row : source->rows) {
            if (row->feature && row->feature->GetEnvelope().Intersect(box))
                rows.push_back(row);
        }
        // The pointers in rows lead into the batches of the source, which must live as long as
        // they are used.
        owner = std::move(source);
        begun = done = true;
        changed.notify_all();
    }

    // Set when the task starts, before the search, whose Add asks it whether to go on.
    StoreThread::Task* task = nullptr;

    // On any thread, under the lock

    std::mutex mutex;
    std::condition_variable changed;
    std::vector<const FoundRow*> rows;         ///< found so far; of a copy, those that nobody has taken yet
    // A batch is not altered once it is here, so the pointers in rows hold for as long as it
    // exists, even after a swap into the cursor.
    std::deque<std::vector<FoundRow>> batches; ///< the rows themselves
    CGeoFeildList fields;
    QString error;
    bool begun = false;
    bool done = false;

private:
    void publish()
    {
        if (found.empty())
            return;
        published = true;
        const std::lock_guard lock(mutex);
        batches.push_back(std::exchange(found, {}));
        for (const FoundRow& row : batches.back())
            rows.push_back(&row);
        changed.notify_all();
    }
    /// As the ids were given.
    void sort()
    {
        // For the ids 7, 3, 7 the places are 7 at 0 and 3 at 1, since try_emplace keeps the first;
        // rows found as 3, 7 come out as 7, 3.
        std::unordered_map<int, size_t> place;
        for (size_t i = 0; i < order->size(); ++i)
            place.try_emplace((*order)[i], i);
        std::sort(found.begin(), found.end(),
                  [&place](const FoundRow& a, const FoundRow& b) { return place[a.id] < place[b.id]; });
    }

    std::optional<CSpatialFilter> filter;
    std::optional<std::vector<int>> order;
    bool published = false;
    // Used only on the store's thread and so without the lock, until publish moves it into a
    // batch.
    std::vector<FoundRow> found;
    std::shared_ptr<const Results> owner; ///< of those that were taken over
    size_t seen = 0;
};

/// Finds what is asked for, in what was read before if that is still true.
static void find(IDataset& dataset, const StoreCursor::Request& request, auto& results)
{
    const DatasetQuery& query = request.query;
    // A search with a shape is not kept, because its rows have been filtered by more than the box.
    const bool keeps = request.kept && query.box && !request.shape;
    const QString state = keeps ? dataset.GetState() : QString();
    // Empty when nothing is to be kept and also when the store cannot tell its state; either way
    // the rows are simply read.
    if (state.isEmpty()) {
        dataset.Find(query, *results);
        return results->End({});
    }
    StoreCursor::Kept& kept = *request.kept;
    // A search in the box 0 to 100 also answers one in 20 to 60, provided that the data, the
    // fields and the condition are the same.
    if (kept.results && kept.state == state && kept.query.box->ContainRect(*query.box) &&
        kept.query.fields == query.fields && kept.query.condition == query.condition)
        return results->TakeOver(kept.results, *query.box);
    // Lets go of the old rows before new ones are read, and leaves nothing behind if the search
    // throws.
    kept = {};
    dataset.Find(query, *results);
    results->End({});
    // A dropped search may have stopped halfway. The state was asked before reading, so a change
    // made meanwhile gives another state next time and the rows are read again.
    if (!results->task->IsDropped() && results->rows.size() <= mostKept)
        kept = {query, state, results};
}

StoreCursor::StoreCursor(std::shared_ptr<StoreThread> ownThread, std::shared_ptr<IDataset> dataset,
                         Request request, bool copies)
    : thread(std::move(ownThread)), results(std::make_shared<Results>(request)), copies(copies)
{
    // The task holds the dataset and the results itself, as it may still run when the cursor has
    // gone.
    task = thread->Post([dataset, results = results, request](StoreThread::Task& task) {
        results->task = &task;
        constexpr int mostEnds = 3; // else the server itself ends it, or the whole connection, each time
        int ends = 0;
        while (true) {
            try {
                find(*dataset, request, results);
                return true;
            } catch (const StoreError& error) {
                if (task.IsDropped())
                    return !error.lost;
                // The statement may have been carried out before the connection was lost, and
                // repeating it could change the data twice.
                const bool maybeDone = error.lost && request.query.changes;
                // A busy store is tried again without limit and is not counted. Stops and losses
                // are counted: the first two are followed by another try, the third is reported.
                const bool mayCome =
                    error.later || ((error.stopped || error.lost) && !maybeDone && ++ends < mostEnds);
                if (!mayCome || !results->IsEmpty()) {
                    results->End(error.text);
                    return !error.lost;
                }
                // The data is still wanted: it comes when the store is back.
                while (error.lost && !task.IsDropped() && !dataset->Reconnect())
                    task.Sleep(500ms);
                // A short pause, so that a busy store is not asked again without rest.
                if (!error.lost)
                    task.Sleep(50ms);
                if (task.IsDropped())
                    return !error.lost;
            }
        }
    });
}

StoreCursor::~StoreCursor()
{
    thread->Drop(task);
}

// The caller holds the lock. For copies every row in Results is new, since step empties it;
// otherwise only those beyond the ones already taken are. The end counts as more, so that waiting
// stops there.
bool StoreCursor::hasMore() const
{
    return results->done || results->rows.size() > (copies ? 0 : rows.size());
}

bool StoreCursor::IsReady() const
{
    if (next < rows.size())
        return true;
    const std::lock_guard lock(results->mutex);
    return hasMore();
}

/// As long as it takes, in nobody's way.
void StoreCursor::waitPatiently(std::unique_lock<std::mutex>& lock, const std::function<bool()>& ready) const
{
    const LongWait wait;
    results->changed.wait(lock, ready);
}

bool StoreCursor::step()
{
    if (next >= rows.size() && copies) {
        // Frees the batches walked through so far: a feature taken from them must not be used
        // after this step.
        taken.clear();
        std::unique_lock lock(results->mutex);
        waitPatiently(lock, [this] { return hasMore(); });
        taken.swap(results->batches);
        rows = std::exchange(results->rows, {});
        next = 0;
    } else if (next >= rows.size()) {
        std::unique_lock lock(results->mutex);
        const auto ready = [this] { return hasMore(); };
        // Once a store has been found silent, further steps do not wait again but end with the
        // error at once.
        if (!ready() && (thread->IsSilent() || !results->changed.wait_for(lock, longestWait, ready))) {
            thread->SetSilent();
            results->error = u"the store does not answer"_s;
        }
        // Appends only the rows that came since the last time; the earlier ones keep their places.
        rows.insert(rows.end(), results->rows.begin() + qsizetype(rows.size()), results->rows.end());
    }
    // next is one past the current row. With two rows it goes 1, 2, 3, and stops at 3, which is
    // beyond the end and gives false.
    next = std::min(next + 1, rows.size() + 1);
    return next <= rows.size();
}

const CFeature* StoreCursor::GetNext()
{
    // Passes over rows without a feature, at which FetchNext does stop.
    while (step()) {
        if (const CFeature* feature = GetCur())
            return feature;
    }
    return nullptr;
}

bool StoreCursor::FetchNext()
{
    return step();
}

QString StoreCursor::GetError() const
{
    const std::lock_guard lock(results->mutex);
    return results->error;
}

const CGeoFeildList& StoreCursor::GetFeildList() const
{
    std::unique_lock lock(results->mutex);
    const auto begun = [this] { return results->begun; };
    // A cursor that copies waits without limit. Any other gives up after longestWait, marks the
    // store as silent and may return an empty list.
    if (copies)
        waitPatiently(lock, begun);
    else if (!begun() && !thread->IsSilent() && !results->changed.wait_for(lock, longestWait, begun))
        thread->SetSilent();
    return results->fields; // never changes after the beginning
}

QVariant StoreCursor::GetFeildValue(int index) const
{
    const FoundRow* row = current();
    // A negative index becomes a huge size_t and so gives an invalid value, like one past the end
    // or no current row.
    return row && size_t(index) < row->values.size() ? row->values[size_t(index)] : QVariant();
}
