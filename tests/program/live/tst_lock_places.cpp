#include "program/controls/texts.h"
#include "tests/program/live/live_page.h"
#include "tests/testing/visible.h"

using namespace Qt::StringLiterals;

namespace {
constexpr LockSelection all{true, true, true, true};

/// An operator who has a tanker in every place that tells how its locks stand.
struct Desk : LivePage
{
    Desk()
    {
        tanker = vehicle(1);
        page->middle().grid().OpenChannel(*std::ranges::find(
            cameras, tanker.PUID.device(), [](const VideoRequest& camera) { return camera.PUID.device(); }));
        openSealWindow();
    }

    void openSealWindow()
    {
        if (auto window = visible<CCarControl>())
            window->close();
        emit page->left().tree().sealVehicles({tanker});
    }

    /// A word for each place: the picture, the list "Locks", the seal window; and how many drivers wait.
    QString places() const
    {
        const auto first = [](const QTreeWidget* list, int column) {
            return list->topLevelItemCount() ? list->topLevelItem(0)->text(column) : QString();
        };
        const auto list =
            qobject_cast<QTreeWidget*>(page->bottom().lists().widget(CBottomChildPreview::Locks));
        QStringList words{app.locks.lines(tanker.PUID).value(0), first(list, 3),
                          first(visible<CCarControl>()->findChildren<CCheckListCtrl*>().last(), 2)};
        for (QString& word : words)
            word = word.endsWith(LoadText(104))   ? u"sealed"_s
                   : word.endsWith(LoadText(105)) ? u"unsealed"_s
                                                  : u"-"_s;
        return words.join(u' ') + u' ' + QString::number(app.drivers.all().size());
    }

    /// Whoever asks the vehicle learns it, but nobody else is told.
    void unsealSilently()
    {
        const QByteArray state = QByteArray(40, '0') + "02000000" + QByteArray("02020000").repeated(4);
        platform.reply("GetELockState", {.document = "<ELState>" + state + "</ELState>"});
    }

    VideoRequest tanker;
};

using Happening = std::function<void(Desk&)>;
} // namespace

class LockPlacesTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void tellTheSame_data();
    void tellTheSame();
};

/// What happens to a sealed tanker at which a driver holds a card, and what each place says then.
void LockPlacesTest::tellTheSame_data()
{
    QTest::addColumn<Happening>("happens");
    QTest::addColumn<QString>("expected");
    const auto add = [](const char* name, const QString& expected, const Happening& happens) {
        QTest::newRow(name) << happens << expected;
    };
    const QString open = u"unsealed unsealed unsealed 0"_s;

    add("forced open", open, [](Desk& desk) {
        desk.platform.reply("GetELockState", {.silent = true}); // only the alarm tells it
        AlarmEvent event;
        event.alarm.kind = 1652;
        event.alarm.PUID = desk.tanker.PUID;
        event.alarm.lock.state = Unsealed;
        for (size_t i = 0; i < 4; ++i)
            event.alarm.lock.locks[i] = {2, Unsealed};
        desk.app.events.add(event);
        desk.app.events.DispatchEvents();
    });
    add("seal window asks", open, [](Desk& desk) {
        desk.unsealSilently();
        desk.openSealWindow();
    });
    add("off line", u"- - - 1"_s, [](Desk& desk) { desk.platform.raiseAlarm(1, AlarmKind::DeviceOffLine); });
    add("unsealed while off line", open, [](Desk& desk) {
        desk.platform.raiseAlarm(1, AlarmKind::DeviceOffLine);
        QTRY_VERIFY(desk.places().startsWith(u'-'));
        desk.unsealSilently();
        desk.platform.raiseAlarm(1, AlarmKind::DeviceOnLine);
    });
    add("unsealed while nothing is pushed", open, [](Desk& desk) {
        desk.platform.reply("SubNotifyInfo", {.code = 1}, 1);
        desk.unsealSilently();
        desk.app.intake.subscribe();
    });
}

void LockPlacesTest::tellTheSame()
{
    QFETCH(Happening, happens);
    QFETCH(QString, expected);
    Desk desk;
    SetValueLock(desk.app.library, desk.tanker, all);
    desk.platform.raiseAlarm(1, AlarmKind::LockCardUsed);
    QTRY_COMPARE(desk.places(), u"sealed sealed sealed 1"_s);
    happens(desk);
    QTRY_COMPARE(desk.places(), expected);
}

QTEST_MAIN(LockPlacesTest)
#include "tst_lock_places.moc"
