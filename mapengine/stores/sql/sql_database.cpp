#include "mapengine/stores/sql/sql_database.h"

#include "mapengine/map/core/log_center.h"

using namespace Qt::StringLiterals;

ISqlConnection& SqlDatabase::Get()
{
    if (!connection) {
        auto made = dialect->Connect();
        const std::lock_guard lock(mutex);
        connection = std::move(made);
        toldLost = false;
    }
    return *connection;
}

void SqlDatabase::Forget()
{
    undoAll();
    const std::lock_guard lock(mutex);
    connection.reset();
    if (!std::exchange(toldLost, true))
        CLogCenter::GetInstance().WriteLog(dialect->GetName() + u": the connection is lost"_s);
}

bool SqlDatabase::Reconnect()
{
    try {
        Get();
        return true;
    } catch (const StoreError&) {
        return false;
    }
}

void SqlDatabase::Cancel()
{
    std::shared_ptr<ISqlConnection> current;
    {
        const std::lock_guard lock(mutex);
        current = connection;
    }
    if (current)
        current->Cancel();
}

void SqlDatabase::undoAll()
{
    for (auto& [who, undone] : editors)
        undone = true;
}

bool SqlDatabase::hasOpenEdit() const
{
    return std::any_of(editors.begin(), editors.end(), [](const auto& each) { return !each.second; });
}

void SqlDatabase::execute(const QString& sql)
{
    try {
        Get().Execute(sql);
    } catch (const StoreError& error) {
        if (error.lost)
            Forget();
        throw;
    }
}

void SqlDatabase::beginTransaction()
{
    const bool wasConnected = connection != nullptr;
    try {
        execute(dialect->BeginText());
    } catch (const StoreError& error) {
        if (!error.lost || !wasConnected)
            throw;
        // The server may have been started anew, which nobody has noticed so far.
        execute(dialect->BeginText());
    }
}

void SqlDatabase::Begin(Editor who)
{
    if (dialect->IsReadOnly())
        throw StoreError{u"this kind of dataset is only read"_s};
    if (!hasOpenEdit())
        beginTransaction();
    editors[who] = false;
}

void SqlDatabase::Commit(Editor who)
{
    const auto edit = editors.extract(who);
    if (edit.empty())
        return;
    if (edit.mapped()) // undone
        throw StoreError{
            u"the edits were undone: the connection was lost, or another layer on it cancelled its own"_s};
    try {
        Get().Execute(u"COMMIT"_s);
    } catch (const StoreError& error) {
        undoAll();
        if (error.lost) {
            Forget();
            throw StoreError{u"the connection was lost, perhaps after all was saved: "_s + error.text, true};
        }
        Get().Undo();
        throw;
    }
    // The others go on. When they can't, they hear it at their next step: this commit is done.
    try {
        if (hasOpenEdit())
            beginTransaction();
    } catch (const StoreError&) {
        undoAll();
    }
}

void SqlDatabase::Rollback(Editor who)
{
    if (dialect->KeepsCancelledEdits()) {
        Commit(who);
        return;
    }
    const auto edit = editors.extract(who);
    if (edit.empty() || edit.mapped()) // undone already
        return;
    undoAll();
    execute(u"ROLLBACK"_s);
}

void SqlDatabase::Leave(Editor who)
{
    if (dialect->KeepsCancelledEdits()) { // changes outside of edits may be in the transaction
        Commit(who);
        return;
    }
    editors.erase(who);
    if (connection && !hasOpenEdit())
        connection->Undo();
}

void SqlDatabase::BeginStep(Editor who)
{
    const auto found = editors.find(who);
    if (found != editors.end() && found->second)
        throw StoreError{u"earlier edits were undone: end this edit first"_s};
    if (found == editors.end() && hasOpenEdit() && !dialect->KeepsCancelledEdits())
        throw StoreError{u"another layer on this connection is being edited: save or cancel that first"_s};
    beginStep();
}

void SqlDatabase::beginStep()
{
    if (hasOpenEdit())
        execute(dialect->SavepointText());
    else
        beginTransaction();
}

void SqlDatabase::EndStep(bool keep)
{
    if (!connection)
        return; // lost, and the step with it
    try {
        if (!hasOpenEdit()) {
            execute(keep ? u"COMMIT"_s : u"ROLLBACK"_s);
            return;
        }
        if (!keep)
            execute(dialect->RollbackToText());
        if (const QString release = dialect->ReleaseText(); !release.isEmpty())
            execute(release);
    } catch (const StoreError&) {
        // The database has undone more than the step, or less. No half of a transaction stays open.
        undoAll();
        if (connection)
            connection->Undo();
        if (keep)
            throw; // else what has failed before is told, and this with the next step
    }
}

void SqlDatabase::runStep(const Work& work, bool keep)
{
    try {
        work(Get());
    } catch (const StoreError& error) {
        if (!error.lost)
            EndStep(false);
        throw;
    }
    EndStep(keep);
}

void SqlDatabase::query(const Work& work, bool keep)
{
    ISqlConnection& database = Get();
    if (!hasOpenEdit())
        return work(database);
    // Some databases undo a whole transaction when one statement in it fails, or is cancelled because the map
    // moves on.
    beginStep();
    runStep(work, keep);
}

void SqlDatabase::Change(Editor who, const Work& work)
{
    BeginStep(who);
    runStep(work, true);
}
