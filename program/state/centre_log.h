#pragma once

#include <functional>

#include "netclient/services/logs.h"
#include "program/state/device_question.h"
#include "support/base/time.h"

// Questions to the centre's logs. Each next() asks for the rows after those before; there are no more when it
// brings none. It waits for the platform.

struct AlarmLogQuery
{
    using Row = AlarmEventLogRow;

    AlarmLogFilter filter;
    LogPage page{50, 0};
    int SessionID = 0;

    Answer<std::vector<Row>> next(LibInstance& library);
};

struct ActionLogQuery
{
    using Row = ACTION_LOGS;

    ActionLogFilter filter;
    LogPage page{100, 0};

    Answer<std::vector<Row>> next(LibInstance& library);
};

struct LoginLogQuery
{
    using Row = LOGIN_LOGS;

    QString user; ///< empty: all
    QDateTime start;
    QDateTime end;
    int Right = 0;
    LogPage page{100, 0}; ///< its position is the ID of the first record wanted

    Answer<std::vector<Row>> next(LibInstance& library);
};

struct UserQuery
{
    using Row = tag_user_info;

    QString DomainID;
    int Right = 0; ///< 0 everybody but administrators, 1 administrators, 2 oneself
    LogPage page{200, 0};

    Answer<std::vector<Row>> next(LibInstance& library);
};

/// Reads a log of the centre from its first row to its last, without holding up the window. Several may read
/// at once. GUI thread.
template <typename Query>
class CentreLog
{
public:
    using Rows = std::vector<typename Query::Row>;

    explicit CentreLog(LibInstance& library) : library(library) {}

    /// The rows come in batches; then ended tells whether all of them came. Drops what was read before.
    void start(Query query, std::function<void(const Rows&)> take, std::function<void(bool complete)> ended)
    {
        taker = std::move(take);
        ender = std::move(ended);
        reading = true;
        ask(std::move(query), std::chrono::milliseconds(0)); // the first rows at once
    }
    /// Nothing more is told of, and nobody waits for the platform any more.
    void stop()
    {
        request.cancel();
        reading = false;
    }
    bool isReading() const { return reading; }

private:
    struct Batch
    {
        Query query;
        Rows rows{};
        bool isLast = false;
        bool failed = false;
    };

    /// Asks again and again for that long, so that the window is told of many rows at a time.
    static Batch read(LibInstance& library, Query query, std::chrono::milliseconds longest)
    {
        constexpr size_t mostRows = 1000;
        Batch batch{std::move(query)};
        const auto begin = Clock::steady();
        do {
            const auto answer = batch.query.next(library);
            batch.failed = !answer;
            batch.isLast = !answer || answer->empty();
            if (answer)
                batch.rows.insert(batch.rows.end(), answer->begin(), answer->end());
        } while (!batch.isLast && batch.rows.size() < mostRows && Clock::steady() - begin < longest);
        return batch;
    }

    void ask(Query query, std::chrono::milliseconds longest)
    {
        request.start(
            [&library = library, query = std::move(query), longest] { return read(library, query, longest); },
            [this](const Batch& batch) {
                if (!batch.isLast)
                    ask(batch.query, std::chrono::milliseconds(100));
                reading = !batch.isLast;
                if (!batch.rows.empty())
                    taker(batch.rows);
                if (batch.isLast)
                    ender(!batch.failed);
            });
    }

    LibInstance& library;
    DeviceQuestion request;
    bool reading = false;
    std::function<void(const Rows&)> taker;
    std::function<void(bool complete)> ender;
};
