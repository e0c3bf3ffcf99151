#include "program/state/failures.h"

#include "program/controls/texts.h"
#include "program/state/operation_log.h"

using namespace Qt::StringLiterals;

QString inShort(const std::vector<Failure>& failures)
{
    constexpr size_t most = 5;
    constexpr qsizetype longestSubject = 50; // the text has to be seen, too
    QStringList lines;
    for (size_t i = 0; i < std::min(most, failures.size()); ++i)
        lines.append(elided(failures[i].subject, longestSubject) + u": "_s + failures[i].text);
    return inShort(lines, failures.size());
}

void Failures::tell(const QString& subject, const QString& text)
{
    log.AddOperationLog(LogType::Operation, subject, text);
    failures.push_back({subject, text});
    emit told();
}

void Failures::markRead(size_t count)
{
    failures.erase(failures.begin(), failures.begin() + qsizetype(std::min(count, failures.size())));
}
