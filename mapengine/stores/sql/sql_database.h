#pragma once

#include <map>

#include "mapengine/stores/sql/sql_dialect.h"

/// A connection with what its datasets share: one transaction, while any of them is edited. Who saves makes
/// last what all have changed so far; who cancels changes undoes it for all, and the others' commits then
/// fail.
class SqlDatabase
{
public:
    explicit SqlDatabase(std::shared_ptr<const SqlDialect> dialect) : dialect(std::move(dialect)) {}

    const std::shared_ptr<const SqlDialect> dialect;
    /// Connects when there is no connection.
    ISqlConnection& Get();
    /// The connection is gone, and with it every edit.
    void Forget();
    bool Reconnect();
    /// Any thread.
    void Cancel();

    using Editor = const void*;
    void Begin(Editor who);
    void Commit(Editor who);
    void Rollback(Editor who);
    /// Ends an edit that has changed nothing; those of others go on.
    void Leave(Editor who);
    /// Every change is made in a step. Without an edit of one's own it lasts at once, and is refused while
    /// others are editing: they could cancel.
    void BeginStep(Editor who);
    void EndStep(bool keep);

    using Work = std::function<void(ISqlConnection&)>;
    /// Runs a query. When it is refused or cancelled, it costs nobody an edit.
    void Read(const Work& work) { query(work, true); }
    /// The same for what tables are. It lets go of their locks, which would last as long as the edits.
    void Describe(const Work& work) { query(work, false); }
    /// Runs a change as a step of its own.
    void Change(Editor who, const Work& work);

private:
    bool hasOpenEdit() const;
    void undoAll();
    /// Runs a statement about the transaction.
    void execute(const QString& sql);
    void beginTransaction();
    void beginStep();
    void runStep(const Work& work, bool keep);
    void query(const Work& work, bool keep);

    std::mutex mutex; ///< guards which connection it is
    std::shared_ptr<ISqlConnection> connection;
    std::map<Editor, bool> editors; ///< those with an open edit, and whether it has been undone
    bool toldLost = false;
};
