// Files of the settings folder. The first character of a seed says which one follows.

#include <QCoreApplication>
#include <QDir>

#include "program/state/alarm_project.h"
#include "program/state/message_presets.h"
#include "program/state/preview_plans.h"
#include "program/state/remembered_users.h"
#include "program/state/station_cache.h"
#include "program/state/sys_config.h"
#include "support/base/files.h"
#include "support/base/xml.h"
#include "tests/testing/home.h"

using namespace Qt::StringLiterals;

namespace {
struct SettingsFile
{
    QString name;
    void (*read)();
};

// Plays the first plan as well as loading it, so that the steps read from the input are carried
// out and not merely parsed.
void readPlans()
{
    PreviewPlans plans;
    plans.read();
    if (plans.all().empty())
        return;
    plans.start(0);
    plans.showNextStep();
    plans.showNextStep();
    plans.stop();
}

/// Reading the settings makes the folders that they name, wherever those are.
bool namesFolder(const XmlElement& element)
{
    // Trimmed first, because a path may stand after spaces or a line break in the element.
    const QString text = element.text.trimmed();
    return text.startsWith(u'/') || text.startsWith(u'\\') ||
           std::ranges::any_of(element.children, namesFolder);
}
} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    // QCoreApplication keeps referring to the count and the arguments, so they must live as long
    // as the static application.
    static int count = 1;
    static char* arguments[] = {const_cast<char*>("fuzz"), nullptr};
    static const QCoreApplication application(count, arguments);
    static const bool inMemory = qputenv("TMPDIR", "/dev/shm"); // thousands of files needn't reach a disk
    Q_UNUSED(inMemory)
    static const Home home;
    // The order is part of the seed format: '0' is 48, and 48 % 6 = 0 picks AlarmSet.db, while '5'
    // picks user.xml. Moving or adding entries changes what existing seeds mean.
    static const std::array<SettingsFile, 6> files{{
        {u"AlarmSet.db"_s,
         [] {
             const AlarmSet set = ReadAlarmSet();
             for (int alarm = 0; alarm < 400; ++alarm)
                 set.projectOf(alarm, 0);
             WriteAlarmSet(set, 0);
         }},
        {u"TreeData.db"_s, readPlans},
        {u"SMS.dat"_s,
         [] {
             QString error;
             writeMessagePresets(readMessagePresets(), &error);
         }},
        {u"PetrolStation.xml"_s,
         [] {
             if (const auto cache = ReadStationCache())
                 WriteStationCache(*cache);
         }},
        {u"SysConfig.xml"_s, [] { WriteSysConfig(ReadSysConfig()); }},
        {u"user.xml"_s, [] { RememberedUsers().ReadUserFile(); }},
    }};
    // Without a first byte there is nothing to choose by, and size - 1 below would wrap around.
    if (size == 0)
        return 0;
    const SettingsFile& file = files[data[0] % files.size()];
    const QString path = Folders::settings() + u'/' + file.name;
    const QByteArray content(reinterpret_cast<const char*>(data) + 1, qsizetype(size) - 1);
    // Content that doesn't parse as XML still goes on to the reader, since only a parsed document
    // can name a folder.
    if (const auto document = parseXml(content); document && namesFolder(*document))
        return 0;
    // A failed write ends the run, as the reader would otherwise be tried without its input.
    if (!writeFile(path, content))
        __builtin_trap();
    file.read();
    // A damaged file is kept under another name.
    for (const QString& left : QDir(Folders::settings()).entryList(QDir::Files))
        QFile::remove(Folders::settings() + u'/' + left);
    return 0;
}
