#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTableView>
#include <QTreeWidget>

#include "program/alarmlog/center_alarm.h"
#include "program/alarmlog/local_param.h"
#include "program/alarmlog/log_list.h"
#include "program/alarmlog/page_local_param.h"
#include "program/controls/check_list.h"
#include "program/controls/combo_box_ext.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "program/controls/window_messages.h"
#include "program/pages.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// Answers the message boxes, and keeps what they said.
struct Answers
{
    explicit Answers(Leaving leaving)
    {
        before = showMessage.provide([this](const QString& text, const QString&, MessageKind) {
            asked.append(text);
            return true;
        });
        beforeLeaving =
            askBeforeLeaving.provide([this, leaving](const QString& text, const QString&, const QString&) {
                asked.append(text);
                return leaving;
            });
    }
    ~Answers()
    {
        showMessage.provide(before);
        askBeforeLeaving.provide(beforeLeaving);
    }

    QStringList asked;
    decltype(showMessage)::Function before;
    decltype(askBeforeLeaving)::Function beforeLeaving;
};

struct Window : Client
{
    explicit Window(int alarmsADay = 200) : Client({.vehicles = 8, .alarmsADay = alarmsADay})
    {
        app.login.user = u"operator"_s;
        addSettingsPages(*window, app);
        window->present();
    }
    /// Opens the page of that title.
    SettingsPage* open(quint32 title)
    {
        auto tree = window->findChild<QTreeWidget*>();
        for (QTreeWidgetItemIterator item(tree); *item; ++item) {
            if ((*item)->parent() && (*item)->text(0) == LoadText(title))
                tree->setCurrentItem(*item);
        }
        return window->shownPage();
    }
    static QPushButton* button(const QWidget* page, quint32 text)
    {
        for (QPushButton* button : page->findChildren<QPushButton*>()) {
            if (button->text() == LoadText(text))
                return button;
        }
        return nullptr;
    }
    std::unique_ptr<CPageLocalParam> window = std::make_unique<CPageLocalParam>(nullptr);
};

QString storePath()
{
    return Folders::settings() + "/AlarmSet.db"_L1;
}
} // namespace

class SettingsWindowTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void keepsProjectsWithTheirAlarms();
    void asksBeforeProjectsAreLost();
    void otherWindowsWaitForTheAnswer();
    void storesGeneralSettings();
    void theSingleMapStays();
    void tabGoesToFieldsFirst();
    void fitsASmallScreen_data();
    void fitsASmallScreen();
    void saysThatRowsAreMissing();
    void cancelledQueriesHoldUpNobody();
    void forgetsTheUser();
};

void SettingsWindowTest::keepsProjectsWithTheirAlarms()
{
    const Home home;
    AlarmSet set = ReadAlarmSet();
    QVERIFY(!QFile::exists(storePath())); // only saving writes it
    for (const QString& name : {u"first"_s, u"twin"_s, u"twin"_s, u"Ümlaut 录像 €"_s})
        set.projects.push_back({.ProName = name, .nRecord = true});
    const std::vector<AlarmRow> rows = alarmRows(ClientMode::Locks);
    QCOMPARE(rows.size(), size_t(53));
    QCOMPARE(alarmRows(ClientMode::Ordinary).size(), size_t(41));
    for (int row = 1; row <= 4; ++row)
        set.assign(size_t(row), row);
    set.remove(0); // the default stays
    set.remove(2);
    const auto names = [&rows](const AlarmSet& projects) {
        QStringList names;
        for (int row = 0; row <= 4; ++row)
            names.append(projects.projectOf(rows[size_t(row)].kind, ClientMode::Locks).ProName);
        return names.join(u'|');
    };
    const QString expected = LoadText(526) + u"|first|"_s + LoadText(526) + u"|twin|Ümlaut 录像 €"_s;
    QCOMPARE(names(set), expected);
    QVERIFY(WriteAlarmSet(set, ClientMode::Locks));
    QCOMPARE(names(ReadAlarmSet()), expected);
    QVERIFY(set.isNameTaken(u"twin"_s) && set.isNameTaken(u"Default"_s) && !set.isNameTaken(u"new"_s));

    // A file that cannot be read is put aside, not lost with the next save.
    writeFile(storePath(), "<Config><Pro");
    QCOMPARE(ReadAlarmSet().projects.size(), size_t(1));
    QCOMPARE(readFile(storePath() + ".damaged"_L1), QByteArray("<Config><Pro"));
}

void SettingsWindowTest::asksBeforeProjectsAreLost()
{
    Window shell;
    SettingsPage* page = shell.open(469);
    auto alarms = page->findChild<CCheckListCtrl*>();
    auto projects = page->findChildren<QTreeWidget*>()[0];
    if (projects == alarms)
        projects = page->findChildren<QTreeWidget*>()[1];
    QCOMPARE(alarms->topLevelItemCount(), 41);
    QCOMPARE(projects->topLevelItemCount(), 1);
    const auto change = [&] {
        projects->setCurrentItem(projects->topLevelItem(0));
        alarms->setAllChecked(true);
        for (QPushButton* button : page->findChildren<QPushButton*>()) {
            if (button->text() == u">>")
                button->click();
        }
    };
    change();
    {
        const Answers back(Leaving::Stay);
        QVERIFY(!shell.window->close());
        QCOMPARE(back.asked, QStringList(LoadText(584)));
    }
    {
        const Answers no(Leaving::Drop);
        QVERIFY(shell.window->close());
        QCOMPARE(no.asked, QStringList(LoadText(584))); // the change was still there
        QVERIFY(!QFile::exists(storePath()));
    }
    const Answers yes(Leaving::Keep);
    shell.window->present();
    QCOMPARE(alarms->topLevelItemCount(), 41);
    QVERIFY(QDir().mkpath(storePath() + "/taken"_L1)); // nothing can be written there
    change();
    shell.open(468);
    QVERIFY(!shell.window->close());
    QCOMPARE(shell.window->shownPage(), page);
    QVERIFY(QDir(storePath()).removeRecursively());
    QVERIFY(shell.window->close());
    QVERIFY(QFile::exists(storePath()));

    // Signing out asks nothing, and the next user finds the projects.
    shell.window->present();
    change();
    const QByteArray stored = *readFile(storePath());
    shell.window->ClosePage();
    QCOMPARE(projects->topLevelItemCount(), 0);
    QCOMPARE(yes.asked.size(), 2);
    QCOMPARE(readFile(storePath()), stored);
    shell.window->present();
    shell.open(469);
    QCOMPARE(projects->topLevelItemCount(), 1);
}

void SettingsWindowTest::otherWindowsWaitForTheAnswer()
{
    /// Has changes.
    struct Changed : PopupWindow
    {
        void closeEvent(QCloseEvent* event) override
        {
            tips.clear(); // they go by themselves while the question is open
            event->setAccepted(agrees);
        }
        std::vector<std::unique_ptr<QWidget>> tips;
        bool agrees = false;
    } changed;
    for (int i = 0; i < 50; ++i)
        changed.tips.push_back(std::make_unique<QWidget>());
    changed.appear();
    PopupWindow next;
    next.present();
    QVERIFY(changed.isVisible() && !next.isVisible());
    changed.agrees = true;
    next.present();
    QVERIFY(!changed.isVisible() && next.isVisible());
}

void SettingsWindowTest::storesGeneralSettings()
{
    Window shell;
    SettingsPage* page = shell.open(468);
    int changes = 0;
    connect(&shell.app, &CDunmarrowApp::settingsChanged, [&] { ++changes; });
    const QList<QRadioButton*> radios = page->findChildren<QRadioButton*>();
    for (QRadioButton* radio : radios) // each pair is left with its second choice
        radio->click();
    QVERIFY(changes > 0);
    QCOMPARE(shell.app.settings.FileType, RecordFileType::H264);
    QCOMPARE(shell.app.settings.AlarmSound, 0);
    QVERIFY(!radios.back()->isEnabled()); // no on-line sound without the alarm sound

    auto folder = page->findChildren<QLineEdit*>()[1];
    const QString path = Folders::media() + "/other"_L1;
    folder->setText(u"not a folder"_s);
    Window::button(page, 632)->click();
    QVERIFY(shell.app.settings.Record != u"not a folder"_s);
    folder->setText(path);
    const QList<QComboBox*> boxes = page->findChildren<QComboBox*>();
    boxes[0]->setCurrentIndex(0); // never closes
    boxes[1]->setCurrentIndex(2);
    Window::button(page, 632)->click();
    QCOMPARE(shell.app.map.options().mapType, 2);

    const SysConfig stored = ReadSysConfig(); // as after a crash
    QCOMPARE(stored.Record, path);
    QCOMPARE(stored.SwitchMap, 2);
    QCOMPARE(stored.AutoCloseTime, 0);
    QCOMPARE(stored.StreamType, 1);
    QCOMPARE(stored.AlarmSound, 0);

    QStringList opened;
    const auto before = openOnDesktop.provide([&](const QString& what) {
        opened.append(what);
        return true;
    });
    const auto open = page->findChildren<QPushButton*>()[3]; // of the second folder
    QCOMPARE(open->text(), LoadText(634));
    writeFile(path + "/program"_L1, "#!/bin/sh");
    folder->setText(path + "/program"_L1);
    open->click();
    folder->setText(path);
    open->click();
    openOnDesktop.provide(before);
    QCOMPARE(opened, QStringList(path));
}

void SettingsWindowTest::theSingleMapStays()
{
    const Home home;
    CDunmarrowApp app;
    app.settings.clientMode = ClientMode::SingleMap;
    const int used = app.settings.SwitchMap;
    CDlgLocalParam page(app);
    page.load();
    auto map = page.findChildren<QComboBox*>()[1];
    QCOMPARE(map->count(), 1);
    QCOMPARE(map->currentText(), LoadText(662 + quint32(used)));
    Window::button(&page, 632)->click();
    QCOMPARE(ReadSysConfig().SwitchMap, used);
}

void SettingsWindowTest::tabGoesToFieldsFirst()
{
    Window shell;
    shell.window->resize(1024, 400); // pages scroll
    shell.window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(shell.window.get()));
    auto tree = shell.window->findChild<QTreeWidget*>();
    for (const quint32 title : {468, 476, 478, 1150}) {
        const SettingsPage* page = shell.open(title);
        tree->setFocus();
        int fields = 0, buttons = 0;
        do {
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
            const QWidget* now = QApplication::focusWidget();
            if (!page->isAncestorOf(now) || qobject_cast<const QTableView*>(now))
                continue;
            if (qobject_cast<const QPushButton*>(now)) {
                ++buttons;
            } else {
                ++fields;
                QVERIFY2(buttons == 0, qPrintable(QString::number(title)));
            }
        } while (QApplication::focusWidget() != tree && fields + buttons < 100);
        QVERIFY(fields > 0 && buttons > 0 && fields + buttons < 100);
        QTest::keyClick(tree, Qt::Key_Tab);
        QVERIFY(!QApplication::focusWidget()->visibleRegion().isEmpty());
        tree->setFocus();
        QTest::keyClick(tree, Qt::Key_Backtab);
        QVERIFY(QApplication::focusWidget() != tree);
    }
}

void SettingsWindowTest::fitsASmallScreen_data()
{
    QTest::addColumn<int>("language");
    QTest::addColumn<int>("mode");
    QTest::newRow("Chinese") << 0 << int(ClientMode::Ordinary);
    QTest::newRow("English") << 1 << int(ClientMode::Ordinary);
    QTest::newRow("Chinese, locks") << 0 << int(ClientMode::Locks);
    QTest::newRow("English, locks") << 1 << int(ClientMode::Locks);
}

/// No page needs to be scrolled sideways, and no label or button is cut.
void SettingsWindowTest::fitsASmallScreen()
{
    QFETCH(int, language);
    QFETCH(int, mode);
    const Home home;
    CDunmarrowApp app;
    app.settings.clientMode = mode;
    app.LoadLanguage(language);
    CPageLocalParam window(nullptr);
    addSettingsPages(window, app);
    constexpr QSize smallest(1024, 600);
    window.resize(smallest);
    window.show();
    auto tree = window.findChild<QTreeWidget*>();
    for (QTreeWidgetItemIterator item(tree); *item; ++item) {
        if (!(*item)->parent())
            continue;
        tree->setCurrentItem(*item);
        QCoreApplication::processEvents();
        const SettingsPage* page = window.shownPage();
        QCOMPARE(window.size(), smallest);
        QVERIFY2(page->width() <= page->parentWidget()->width(), qPrintable((*item)->text(0)));
        for (const QWidget* words : page->findChildren<QWidget*>()) {
            const auto label = qobject_cast<const QLabel*>(words);
            const bool isWhole =
                label ? !label->wordWrap() : qobject_cast<const QPushButton*>(words) != nullptr;
            QVERIFY2(!isWhole || !words->isVisible() || words->width() >= words->sizeHint().width(),
                     qPrintable(words->property("text").toString()));
        }
    }
}

void SettingsWindowTest::saysThatRowsAreMissing()
{
    Window shell(2000);
    const auto says = [](const SettingsPage* page, const QString& text) {
        return std::ranges::any_of(page->findChildren<QLabel*>(),
                                   [&text](const QLabel* label) { return label->text() == text; });
    };
    SettingsPage* alarms = shell.open(478);
    auto alarmList = alarms->findChild<LogList*>();
    auto vehicle = alarms->findChild<CComboBoxExt*>();
    {
        const Answers told(Leaving::Stay);
        vehicle->setEditText(u"nobody"_s);
        Window::button(alarms, 417)->click();
        QCOMPARE(told.asked, QStringList(LoadText(1573)));
    }
    // Vehicles that come and go while another page is shown.
    const int vehicles = vehicle->count();
    shell.open(468);
    shell.app.deviceTree.clear();
    shell.open(478);
    QCOMPARE(vehicle->count(), 0);
    shell.open(468);
    shell.app.deviceTree.load();
    QTRY_VERIFY(!shell.app.deviceTree.nodes().empty());
    shell.open(478);
    QCOMPARE(vehicle->count(), vehicles);

    vehicle->setCurrentIndex(0);
    CDlgCenterAlarm other(shell.app, CDlgCenterAlarm::Alarms::AllButLocks);
    other.show();
    other.load();
    other.findChild<CComboBoxExt*>()->setCurrentIndex(1);
    auto otherList = other.findChild<LogList*>();

    // Both logs come slowly, and the platform refuses to go on in the middle of them.
    constexpr int longest = 20'000;
    shell.platform.reply("QueryAlarmEventLog", {.delay = 200ms});
    Window::button(alarms, 417)->click();
    Window::button(&other, 417)->click();
    QTRY_VERIFY_WITH_TIMEOUT(alarmList->count() > 0 && otherList->count() > 0, longest);
    QVERIFY(!Window::button(alarms, 418)->isEnabled()); // a file would end here
    shell.platform.reply("QueryAlarmEventLog", {.code = 4});
    QTRY_VERIFY_WITH_TIMEOUT(says(alarms, fillText(LoadText(1569), {alarmList->count()})), longest);
    QTRY_VERIFY_WITH_TIMEOUT(says(&other, fillText(LoadText(1569), {otherList->count()})), longest);
    QVERIFY(Window::button(alarms, 418)->isEnabled());
    const int some = alarmList->count(), others = otherList->count();
    QVERIFY(some > 0 && others > 0);

    shell.platform.reply("QueryAlarmEventLog", {}, 0);
    Window::button(alarms, 417)->click();
    Window::button(&other, 417)->click();
    QTRY_VERIFY_WITH_TIMEOUT(says(alarms, fillText(LoadText(433), {alarmList->count()})), longest);
    QTRY_VERIFY_WITH_TIMEOUT(says(&other, fillText(LoadText(433), {otherList->count()})), longest);
    QVERIFY(alarmList->count() > some && otherList->count() > others);
    QCOMPARE(alarmList->model()->index(alarmList->count() - 1, 0).data().toInt(), alarmList->count());
}

void SettingsWindowTest::cancelledQueriesHoldUpNobody()
{
    Window shell;
    SettingsPage* alarms = shell.open(478);
    shell.platform.reply("QueryAlarmEventLog", {.silent = true});
    for (int i = 0; i < 40; ++i) { // more than wait at the same time
        Window::button(alarms, 417)->click();
        Window::button(alarms, 1131)->click();
    }
    shell.app.log.AddOperationLog(LogType::Alarm, u"a"_s, u"b"_s);
    SettingsPage* local = shell.open(474);
    QTRY_VERIFY(CDBConnection().QueryLogCount({}) > 0);
    Window::button(local, 417)->click();
    QTRY_VERIFY(local->findChild<LogList*>()->count() > 0);
}

void SettingsWindowTest::forgetsTheUser()
{
    Window shell;
    SettingsPage* logins = shell.open(477);
    const QList<LogList*> lists = logins->findChildren<LogList*>();
    for (QPushButton* button : logins->findChildren<QPushButton*>()) {
        if (button->text() == LoadText(417))
            button->click();
    }
    QTRY_VERIFY_WITH_TIMEOUT(lists[0]->count() > 0 || lists[1]->count() > 0, 20'000);
    sendToAllWindows(ResetContentMessage);
    QVERIFY(!shell.window->isVisible());
    QCOMPARE(lists[0]->count() + lists[1]->count(), 0);
}

QTEST_MAIN(SettingsWindowTest)
#include "tst_settings_window.moc"
