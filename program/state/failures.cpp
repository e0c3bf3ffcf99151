#include "program/state/failures.h"

#include "program/state/operation_log.h"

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
