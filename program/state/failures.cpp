#include "program/state/failures.h"

#include "program/state/operation_log.h"

using namespace Qt::StringLiterals;

QString inShort(const std::vector<Failure>& failures)
{
    constexpr size_t most = 5;
    constexpr qsizetype longestSubject = 50; // the text has to be seen, too
    QStringList lines;
    for (size_t i = 0; i < std::min(most, failures.size()); ++i)
        lines.append(elided(failures[i].subject(), longestSubject) + u": "_s + failures[i].text());
    return inShort(lines, failures.size());
}

void Failures::tell(const Words& subject, const Words& text, const Words& reason)
{
    if (const QString why = reason(); why.isEmpty()) {
        log.AddOperationLog(LogType::Operation, subject(), text());
        failures.push_back({subject, text});
    } else {
        log.AddOperationLog(LogType::Operation, subject() + u": "_s + text(), why);
        failures.push_back({subject, [=] { return text() + u'\n' + reason(); }});
    }
    emit told();
}

void Failures::markRead(size_t count)
{
    failures.erase(failures.begin(), failures.begin() + qsizetype(std::min(count, failures.size())));
}
