#pragma once

#include "mapengine/stores/engine/dataset.h"
#include "mapengine/stores/engine/store_thread.h"

/// The rows that a statement gives, read one after the other.
class ISqlRows
{
public:
    virtual ~ISqlRows() = default;

    virtual int GetColumnCount() const = 0;
    virtual QString GetName(int column) const = 0;
    virtual FeildType GetType(int column) const = 0;
    virtual bool Next() = 0;
    /// Of the current row, as in FieldAttrib.
    virtual QVariant GetValue(int column) const = 0;
    /// Bytes without a copy, good until the next step.
    virtual QByteArrayView GetBytes(int column) const = 0;
};

/// A connection to a database, used by one thread. It waits for the database and throws a StoreError when
/// that refuses.
class ISqlConnection
{
public:
    virtual ~ISqlConnection() = default;

    /// Values are bound in their order: bytes, numbers, texts, or none.
    virtual std::unique_ptr<ISqlRows> Query(const QString& sql, const std::vector<QVariant>& values = {}) = 0;
    /// For statements without a result.
    void Execute(const QString& sql, const std::vector<QVariant>& values = {}) { Query(sql, values)->Next(); }
    /// After a failure: undoes the transaction, if the database has not done so by itself.
    void Undo()
    {
        try {
            Execute(QStringLiteral("ROLLBACK"));
        } catch (const StoreError&) { // the first failure is what counts
        }
    }
    /// The first value of the first row; not valid without one.
    QVariant GetValue(const QString& sql, const std::vector<QVariant>& values = {})
    {
        const auto rows = Query(sql, values);
        return rows->Next() ? rows->GetValue(0) : QVariant();
    }
    /// Another text after anything that may have changed the data as this connection sees it. Empty where the
    /// database cannot say.
    virtual QString GetState() { return {}; }
    /// Ends the statement that runs. Any thread may call it.
    virtual void Cancel() = 0;

    /// Ends what the calling thread does when nobody wants it any more.
    static void StopUnwanted()
    {
        if (StoreThread::IsUnwanted())
            throw StoreError{.text = QStringLiteral("cancelled"), .stopped = true};
    }

protected:
    /// To be called before every statement: Cancel finds none between two. Only what reads may be left out; a
    /// transaction has to be ended.
    static void stopReading(const QString& sql)
    {
        static const QStringList reading = {QStringLiteral("SELECT"), QStringLiteral("WITH")};
        if (beginsWithOneOf(reading, sql))
            StopUnwanted();
    }
    /// Whether Cancel may end a statement: not one that guards the edits so far, or goes back to them. With
    /// it they would be lost.
    static bool mayStop(const QString& sql)
    {
        static const QStringList guards = {QStringLiteral("SAVE"), QStringLiteral("RELEASE"),
                                           QStringLiteral("ROLLBACK")};
        return !beginsWithOneOf(guards, sql);
    }
    /// To be called with every statement.
    void countWrites(const QString& sql)
    {
        static const QStringList harmless = {QStringLiteral("SELECT"), QStringLiteral("PRAGMA"),
                                             QStringLiteral("BEGIN"), QStringLiteral("SAVEPOINT"),
                                             QStringLiteral("RELEASE")};
        if (!beginsWithOneOf(harmless, sql))
            ++writes;
    }
    int writes = 0; ///< statements so far that may have changed something

private:
    static bool beginsWithOneOf(const QStringList& words, const QString& sql)
    {
        return std::any_of(words.begin(), words.end(),
                           [&sql](const QString& word) { return sql.startsWith(word, Qt::CaseInsensitive); });
    }
};
