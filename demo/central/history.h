#pragma once

#include "demo/central/accounts.h"
#include "demo/past/past.h"
#include "demo/wire/answer.h"

namespace demo {

/// Answers what clients ask of the centre's logs.
class History
{
public:
    History(const Fleet& fleet, Past& past) : fleet(fleet), past(past) {}

    void addLogin(const QString& user, const QString& address, bool isLogin);

    Answer alarms(const Values& filter);
    Answer actions(const Values& filter) const;
    /// Only administrators see what others did.
    Answer logins(const Values& filter, const Account& reader) const;

private:
    struct AlarmFilter;
    /// Where the next page of a long answer begins, so that nobody counts through all before it again.
    struct Bookmark
    {
        QByteArray query;
        int rows;     ///< given so far
        size_t event; ///< the next one to look at
    };
    size_t placeOf(const QByteArray& query, int rows) const;
    QByteArray row(const AlarmEvent& alarm) const;

    const Fleet& fleet;
    Past& past;
    std::deque<Bookmark> bookmarks; ///< the latest
};

} // namespace demo
