#include "program/state/failures.h"

#include "program/state/operation_log.h"

using namespace Qt::StringLiterals;

static QString joined(QStringList parts, const QString& separator)
{
    parts.removeAll(QString());
    return parts.join(separator);
}

QString inShort(const std::vector<Failure>& failures)
{
    constexpr size_t most = 5;
    constexpr qsizetype longestSubject = 50; // the text has to be seen, too
    QStringList lines;
    for (size_t i = 0; i < std::min(most, failures.size()); ++i)
        lines.append(elided(failures[i].subject, longestSubject) + u": "_s + failures[i].text);
    return inShort(lines, failures.size());
}

void Failures::tell(const Words& subject, const Words& text, const Words& reason)
{
    const QString why = reason();
    // Of a row's content the log keeps little.
    if (why.isEmpty())
        log.AddOperationLog(LogType::Operation, subject(), text());
    else
        log.AddOperationLog(LogType::Operation, joined({subject(), text()}, u": "_s), why);
    const Words whole = [=] { return joined({text(), reason()}, u"\n"_s); };
    failures.push_back({subject(), whole(), subject, whole});
    emit told();
}

void Failures::reloadTexts()
{
    for (Failure& failure : failures) {
        failure.subject = failure.subjectWords();
        failure.text = failure.textWords();
    }
}

void Failures::markRead(size_t count)
{
    failures.erase(failures.begin(), failures.begin() + qsizetype(std::min(count, failures.size())));
}
