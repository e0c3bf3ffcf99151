/*
 * Turns a path into a provider or a new dataset, by choosing a database dialect for it or leaving
 * it to GDAL. Opening runs on the thread of the store while the caller waits in short slices and
 * may give up. Databases opened under the same path share one connection and one thread for as
 * long as somebody holds both; a plain file gets a new thread each time. Failures travel as
 * StoreError up to attempt, which makes a text of them for the caller.
 */
#include "mapengine/map/core/data_stores.h"

#include <future>

#include "mapengine/map/core/free_names.h"
#include "mapengine/stores/engine/store_provider.h"
#include "mapengine/stores/odbc/oracle_dialect.h"
#include "mapengine/stores/odbc/sqlserver_dialect.h"
#include "mapengine/stores/ogr/gdal_raster.h"
#include "mapengine/stores/ogr/ogr_dataset.h"
#include "mapengine/stores/ogr/vector_files.h"
#include "mapengine/stores/postgis/postgis_dialect.h"
#include "mapengine/stores/sql/sql_dataset.h"
#include "mapengine/stores/sqlite/spatialite_dialect.h"
#include "mapengine/stores/sqlite/sqlite_connection.h"
#include "mapengine/stores/stand_in.h"
#include "support/base/long_wait.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

// dialectFor asks it before the built-in kinds, and a null answer leaves the choice to them.
Seam<std::shared_ptr<const SqlDialect>(const ConnectionText& text)> standIn;

namespace {

/// Which database has a path; null: it is a file for GDAL.
std::shared_ptr<const SqlDialect> dialectFor(const QString& path)
{
    using Kind = SpatialiteDialect::Kind;
    const auto endsWith = [&path](QStringView ending) { return path.endsWith(ending, Qt::CaseInsensitive); };
    // Tested before the endings, so that a connection text that happens to end in ".db" is not
    // taken for a file.
    if (ConnectionText::IsOne(path)) {
        const ConnectionText text(path);
        if (auto other = standIn(text))
            return other;
        if (text.IsFor(u"PostGis"_s))
            return std::make_shared<PostgisDialect>(text);
        if (text.IsFor(u"SQLServer"_s))
            return std::make_shared<SqlServerDialect>(text);
        if (text.IsFor(u"Oracle"_s))
            return std::make_shared<OracleDialect>(text);
        // A connection text never falls through to GDAL. The message leaves out the password
        // because it reaches the caller as error text.
        throw StoreError{u"no store has "_s + text.WithoutPassword()};
    }
    if (path.startsWith(SqliteConnection::memoryPrefix))
        return std::make_shared<SpatialiteDialect>(path, Kind::Memory);
    if (endsWith(u".db"))
        return std::make_shared<SpatialiteDialect>(path, Kind::Single);
    // A path in ".dbx" does not end in ".db", so these two tests can stand in either order.
    if (endsWith(u".dbx"))
        return std::make_shared<SpatialiteDialect>(path, Kind::Several);
    if (endsWith(u".ssd") || endsWith(u".ssa") || endsWith(u".ssn"))
        return std::make_shared<SpatialiteDialect>(path, Kind::Olmu);
    return nullptr;
}

/// Files whose one dataset has no name of its own.
QString datasetIn(const QString& path, const QString& name)
{
    // ".dbx" is absent because such a file holds several datasets: "roads.DB" with the name "x"
    // gives "maindata", but "roads.dbx" with "x" keeps "x".
    for (const QStringView ending : {u".db", u".ssd", u".ssa", u".ssn"}) {
        if (path.endsWith(ending, Qt::CaseInsensitive) && !ConnectionText::IsOne(path))
            return u"maindata"_s;
    }
    return name;
}

/// A connection that all its datasets share, with the thread on which it is used. Other files have only the
/// thread.
struct Shared
{
    // Null for a path without a dialect, which Open takes as the sign to use an OgrDataset.
    std::shared_ptr<SqlDatabase> database;
    std::shared_ptr<StoreThread> thread;
};

class DataStores : public IDataStores
{
public:
    // The dataset is made and described on the store's thread, and only the finished result is
    // handed to a StoreProvider here. An empty isWanted means waiting until the store has
    // answered.
    std::shared_ptr<CGeoDataProvider> Open(const QString& path, const QString& name, int, QString& error,
                                           const std::function<bool()>& isWanted) override
    {
        // Held by both the caller and the task, since a caller that gives up leaves while the task
        // may still be writing to it.
        struct Opening
        {
            std::shared_ptr<IDataset> dataset;
            DatasetInfo info;
            std::optional<StoreError> failure;
            std::promise<void> done;
        };
        return attempt(error, [&]() -> std::shared_ptr<CGeoDataProvider> {
            const Shared shared = share(path);
            const auto opening = std::make_shared<Opening>();
            // Copies path and name rather than referring to them: the task may run after Open has
            // returned.
            const auto task = shared.thread->Post([=, database = shared.database](StoreThread::Task& task) {
                try {
                    if (database)
                        opening->dataset = std::make_shared<SqlDataset>(database, datasetIn(path, name));
                    else
                        opening->dataset = std::make_shared<OgrDataset>(path);
                    if (task.IsDropped()) // while there was nothing to cancel yet
                        throw StoreError{u"not wanted any more"_s, false, false, true};
                    opening->info = opening->dataset->Describe();
                } catch (const StoreError& refused) {
                    // Carried over as a value, because an exception thrown here would not reach
                    // the waiting thread, which throws it again.
                    opening->failure = refused;
                    opening->dataset.reset();
                }
                // Read before set_value hands the opening to the waiting thread. A refusal still
                // counts as an answer; only a lost connection does not.
                const bool answered = !opening->failure || !opening->failure->lost;
                opening->done.set_value();
                return answered;
            });
            {
                const LongWait wait; // with all layers of a database that is silent
                const auto done = opening->done.get_future();
                // isWanted is thus asked about ten times a second, and not at all when the store
                // answers within the first 100 ms.
                while (done.wait_for(100ms) != std::future_status::ready) {
                    if (isWanted && !isWanted()) {
                        shared.thread->Drop(task);
                        // The opening may succeed just as it is dropped, so a second task releases
                        // whatever it has left. That task keeps the opening alive, and the caller
                        // need not wait for it.
                        shared.thread->Post([opening](StoreThread::Task&) {
                            opening->dataset.reset(); // it ends where it has lived
                            return false;
                        });
                        throw StoreError{u"not wanted any more"_s};
                    }
                }
            }
            if (opening->failure)
                throw StoreError(*opening->failure);
            // Moved out, so that a finished task which still holds the opening does not keep the
            // dataset alive beside the provider.
            return std::make_shared<StoreProvider>(shared.thread, std::move(opening->dataset), opening->info);
        });
    }

    // Returns an empty text on success. The result of attempt is ignored, since a failure always
    // leaves a text in error.
    QString Create(const QString& path, const QString& name, const CGeoFeildList& wanted,
                   const QString& spatialRef, FeatureType type) override
    {
        QString error;
        attempt(error, [&] {
            const QString dataset = datasetIn(path, name);
            // Looks for a field whose name is empty, in the list as given, before names are
            // changed.
            if (GetFeildIndex(wanted, {}) >= 0)
                throw StoreError{u"a field without a name"_s};
            const auto dialect = dialectFor(path);
            const CGeoFeildList plain = WithPlainNames(wanted),
                                fields = dialect ? WithFreeNames(plain) : plain;
            if (dialect && dialect->IsReadOnly())
                throw StoreError{u"this kind of dataset is only read"_s};
            // Checks the name that will really be used: for a ".db" file that is "maindata",
            // whatever name was passed.
            if (dialect && !IsPlainName(dataset))
                throw StoreError{u"\"%1\" cannot be the name of a dataset"_s.arg(dataset)};
            if (!dialect)
                CreateFiles(path, fields, spatialRef, type);
            else if (const auto* file = dynamic_cast<const SpatialiteDialect*>(dialect.get())) {
                // Comes before CreateFile, so that one connection stays open past it and the new
                // dataset does not vanish with the last one.
                if (path.startsWith(SqliteConnection::memoryPrefix))
                    keep(path);
                file->CreateFile(dataset, fields, spatialRef, type);
            } else
                dialect->Create(*dialect->Connect(), dataset, fields, spatialRef, type);
            // attempt must have a value to return, as its failure path returns an empty one of the
            // same type.
            return true;
        });
        return error;
    }

    QStringList GetNames(const QString& path, QString& error) override
    {
        return attempt(error, [&] {
            const auto dialect = dialectFor(path);
            // Empty only for a database with several tables. "a.dbx" gives an empty text and its
            // tables are listed; "a.db" and a GDAL file such as "a.shp" give "maindata". A null
            // dialect therefore never reaches GetTables.
            const QString only = datasetIn(path, dialect ? QString() : u"maindata"_s);
            return only.isEmpty() ? dialect->GetTables(*dialect->Connect()) : QStringList(only);
        });
    }

    std::shared_ptr<CRasterDataProvider> OpenRaster(const QString& path, QString& error) override
    {
        const LongWait wait; // for a drive that has gone
        return attempt(error, [&] { return OpenGdalRaster(path); });
    }

    std::shared_ptr<CRasterDataProvider> CreateRaster(const QString& path, const QSize& size, int bands,
                                                      CRasterDataProvider::Type type, QString& error) override
    {
        return attempt(error, [&] { return CreateGdalRaster(path, size, bands, type); });
    }

private:
    // Returns what the work returns, or an empty value of that type: a null pointer, an empty list
    // or false. On success error is left as it was, and exceptions other than StoreError pass
    // through.
    template <typename Work>
    auto attempt(QString& error, Work work) -> decltype(work())
    {
        try {
            return work();
        } catch (const StoreError& failure) {
            // Never empty, because callers of Create tell success by an empty text.
            error = failure.text.isEmpty() ? u"refused"_s : failure.text;
            return {};
        }
    }

    Shared share(const QString& path)
    {
        const auto dialect = dialectFor(path);
        // Without a connection there is nothing to share or to cancel, hence the function that
        // does nothing.
        if (!dialect)
            return {nullptr, std::make_shared<StoreThread>([] {})};
        const std::lock_guard lock(mutex);
        // The key is the path as written, so two spellings of one path get two connections. A
        // first use creates an empty entry, whose two locks give null.
        auto& [database, thread] = open[path];
        Shared shared{database.lock(), thread.lock()};
        // The two are reused only as a pair, because the thread's cancel function is bound to this
        // one database. If either has ended, both are made anew.
        if (!shared.database || !shared.thread) {
            shared.database = std::make_shared<SqlDatabase>(dialect);
            // A weak pointer, so that the thread does not keep the connection open. When the
            // database has ended there is nothing left to cancel.
            shared.thread = std::make_shared<StoreThread>([database = std::weak_ptr(shared.database)] {
                if (const auto running = database.lock())
                    running->Cancel();
            });
            database = shared.database;
            thread = shared.thread;
        }
        return shared;
    }

    /// A database in memory lives as long as somebody has it open: until the end of the process.
    void keep(const QString& path)
    {
        const std::lock_guard lock(mutex);
        // If the connection cannot be made, the entry stays null and the next call tries again.
        auto& kept = inMemory[path];
        if (!kept)
            kept = std::make_shared<SqliteConnection>(path, SqliteConnection::Mode::Create);
    }

    // Guards both maps, which are used from whichever threads call Open and Create.
    std::mutex mutex;
    // Owns nothing: a connection ends with its last user, while its entry stays and is filled
    // again by share.
    std::map<QString, std::pair<std::weak_ptr<SqlDatabase>, std::weak_ptr<StoreThread>>> open;
    std::map<QString, std::shared_ptr<ISqlConnection>> inMemory;
};

} // namespace

extern "C" __attribute__((visibility("default"))) IDataStores* GetDataStores()
{
    static DataStores& stores = *new DataStores; // outlives the threads of stores that never answered
    return &stores;
}
