#pragma once

#include "demo/past/past.h"
#include "demo/wire/answer.h"

namespace demo {

/// What devices tell of themselves besides their settings: measured values, rules of picture analysis, their
/// own alarm log, and the watchman's rounds at the depot.
class DeviceReports
{
public:
    DeviceReports(const Fleet& fleet, Past& past) : fleet(fleet), past(past) {}

    /// Nothing when the command asks for something else.
    std::optional<Answer> answer(const QByteArray& command, int device, const Values& values);

private:
    Answer analysisRules(const QString& GUID) const;
    Answer alarmLog(int device, const Values& values);
    Answer rounds(int device, const QDate& day) const;
    Answer pointsNow(int device) const;

    const Fleet& fleet;
    Past& past;
};

} // namespace demo
