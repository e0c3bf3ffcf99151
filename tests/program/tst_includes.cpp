#include <QDirIterator>
#include <QRegularExpression>

#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

/// Which folder of the program may use which: see program/README.md.
class IncludesTest : public Test
{
    Q_OBJECT

private slots:
    void runDownOnly();
    void locksHaveOneOwner();
};

namespace {

/// Each uses those of lower ranks. Folders of pages share one.
int rank(const QString& folder)
{
    static const QHash<QString, int> ranks = {{u"controls"_s, 0}, {u"state"_s, 1}, {u"views"_s, 2},
                                              {u"pages"_s, 4},    {u"shell"_s, 5}, {u"main"_s, 6}};
    return ranks.value(folder, 3);
}

} // namespace

void IncludesTest::runDownOnly()
{
    const QDir program(QDir(u"../../program"_s).canonicalPath());
    const QStringList forState = {u"controls/texts.h"_s, u"controls/window_messages.h"_s};
    static const QRegularExpression include(QStringLiteral("^#include \"program/(([^/.\"]+)[^\"]*)\""),
                                            QRegularExpression::MultilineOption);
    QStringList wrong;
    int found = 0;
    QDirIterator files(program.path(), {u"*.h"_s, u"*.cpp"_s}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        QFile file(files.next());
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QString name = program.relativeFilePath(file.fileName());
        const QString folder = name.section(QRegularExpression(u"[/.]"_s), 0, 0);
        for (const auto& match : include.globalMatch(QString::fromUtf8(file.readAll()))) {
            found++;
            const QString used = match.captured(1), usedFolder = match.captured(2);
            const bool allowed = usedFolder == folder || rank(usedFolder) < rank(folder);
            if (!allowed || (folder == "state"_L1 && usedFolder == "controls"_L1 && !forState.contains(used)))
                wrong += name + u" includes "_s + used;
        }
    }
    QVERIFY(found > 100);
    QVERIFY2(wrong.isEmpty(), qPrintable(wrong.join(QLatin1Char('\n'))));
}

/// A window that asked or ordered by itself would know what the others don't.
void IncludesTest::locksHaveOneOwner()
{
    static const QRegularExpression call(
        u"\\b(QueryRealTimeLockState|SetValueLock|GetValueLock|BatchCMDUNLock)\\b"_s);
    const QDir program(QDir(u"../../program"_s).canonicalPath());
    QStringList callers;
    QDirIterator files(program.path(), {u"*.h"_s, u"*.cpp"_s}, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        QFile file(files.next());
        QVERIFY(file.open(QIODevice::ReadOnly));
        if (QString::fromUtf8(file.readAll()).contains(call))
            callers += program.relativeFilePath(file.fileName());
    }
    callers.sort();
    QCOMPARE(callers, (QStringList{u"state/lock_orders.cpp"_s, u"state/vehicle_locks.cpp"_s}));
}

QTEST_MAIN(IncludesTest)
#include "tst_includes.moc"
