#include "program/state/centre_log.h"

Answer<std::vector<AlarmEventLogRow>> AlarmLogQuery::next(LibInstance& library)
{
    Answer<AlarmLogRows> answer = QueryCenterAlarmLog(library, filter, page, SessionID);
    if (!answer)
        return answer.result;
    SessionID = answer->SessionID;
    page.position += int(answer->rows.size());
    return std::move(answer.value.rows);
}

Answer<std::vector<ACTION_LOGS>> ActionLogQuery::next(LibInstance& library)
{
    auto answer = QueryCenterActionLog(library, filter, page);
    if (answer)
        page.position += int(answer->size());
    return answer;
}

Answer<std::vector<LOGIN_LOGS>> LoginLogQuery::next(LibInstance& library)
{
    auto answer = QueryCenterLoginLog(library, user, start, end, Right, page);
    if (answer && !answer->empty())
        page.position = answer->back().ID + 1;
    return answer;
}

Answer<std::vector<tag_user_info>> UserQuery::next(LibInstance& library)
{
    auto answer = QueryCUUserInfo(library, DomainID, Right, page);
    if (answer)
        page.position += int(answer->size());
    return answer;
}
