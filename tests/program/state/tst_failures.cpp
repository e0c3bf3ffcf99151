#include <QLineEdit>

#include "program/controls/cu_dialog.h"
#include "program/controls/theme.h"
#include "program/devconfig/display_live.h"
#include "program/devconfig/page_remote_param.h"
#include "program/devconfig/upgrade_list.h"
#include "program/pages.h"
#include "program/state/helpers.h"
#include "support/base/text.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// Tells what the end of the session cuts short.
class Download : public CCuDialog
{
public:
    explicit Download(CDunmarrowApp& app) : app(app) {}
    void ResetContent() override { app.failures.tell(u"cut short"_s, u"refused"_s); }

private:
    CDunmarrowApp& app;
};

/// The newest row of the local log that tells of this, once it is written.
LOG_INFO rowOf(const QString& subject)
{
    LOG_INFO found;
    const auto isThere = [&] {
        CDBConnection log;
        for (const LOG_INFO& row : log.QueryLogPage({}, 0, 1000).value_or(std::vector<LOG_INFO>())) {
            if (row.MsgSrc.contains(subject))
                found = row;
        }
        return !found.MsgSrc.isEmpty();
    };
    if (!QTest::qWaitFor(isThere, 10'000))
        qWarning("no row");
    return found;
}
} // namespace

/// What is told of orders that failed, beside the windows that gave them.
class FailuresTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void theLogKeepsReasonsWhole();
    void whatALogOutCutsShortIsTheUsers();
    void textsFollowTheLanguage();
};

void FailuresTest::theLogKeepsReasonsWhole()
{
    Client client({.vehicles = 4}, u"admin"_s);
    CPageRemoteParam window(nullptr);
    addDevicePages(window, client.app);
    const VideoRequest vehicle = client.cameras.front();
    window.OpenDevice(vehicle);
    auto page = window.findChild<CDisplayLive*>();
    window.SelectPage(page);
    QTRY_VERIFY(page->canSet());
    page->findChild<QLineEdit*>()->setText(u"north"_s);
    SetCmdTimeOut(client.app.library, 500ms);
    client.platform.reply("GetOsdSet", {.silent = true});
    QVERIFY(page->save());
    window.close();
    QTRY_COMPARE(client.app.failures.unread().size(), 1);
    const QString told = client.app.failures.unread().front().text();
    const QString& report = client.app.edition().ErrorReport;
    QVERIFY2(told.endsWith(GetErrorText(quint32(KestriloResult::NoDeviceAnswer), report)), qPrintable(told));
    const LOG_INFO row = rowOf(vehicle.PUName);
    QVERIFY2(!row.MsgContent.isEmpty() && told.endsWith(row.MsgContent), qPrintable(row.MsgContent));
    QVERIFY2(row.MsgSrc.contains(LoadText(page->title())), qPrintable(row.MsgSrc));
}

void FailuresTest::whatALogOutCutsShortIsTheUsers()
{
    Client client;
    const Download download(client.app);
    client.app.log.setUser(u"operator"_s);
    client.app.SignOut();
    QCOMPARE(rowOf(u"cut short"_s).UserName, u"operator"_s);
    client.app.failures.tell(u"what came later"_s, u"refused"_s);
    QCOMPARE(rowOf(u"what came later"_s).UserName, QString());
}

void FailuresTest::textsFollowTheLanguage()
{
    Client client({.vehicles = 4, .tankers = true}, u"admin"_s);
    client.app.settings.clientMode = ClientMode::Locks;
    const VideoRequest vehicle = client.app.devices.GetVideoRequests(true).front();
    client.platform.reply("GetPURegCMUInfo", {.delay = 1s});
    UpgradeList upgrades(client.app);
    upgrades.add({vehicle.PUID});
    upgrades.upgradeAll();
    emit client.app.deliveries.withdrawn();
    client.app.devices.SetDeviceState(vehicle.PUID, false);
    client.app.lockOrders.give(LockOrder::Kind::Unseal, {{vehicle.PUID}}, 1);
    const std::vector<Failure>& failures = client.app.failures.unread();
    QCOMPARE(failures.size(), 2);
    for (const int language : {0, 1}) {
        client.app.LoadLanguage(language);
        QCOMPARE(failures[0].subject(), fillText(LoadText(2744), {vehicle.PUName}));
        QCOMPARE(failures[0].text(), LoadText(2576));
        QCOMPARE(failures[1].text(), LoadText(1378) + u": "_s + LoadText(257));
    }
}

QTEST_MAIN(FailuresTest)
#include "tst_failures.moc"
