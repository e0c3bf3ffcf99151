#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>

#include "demo/demo_platform.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "program/devconfig/display_live.h"
#include "program/devconfig/page_remote_param.h"
#include "program/live/device_tree_ctrl.h"
#include "program/live/regional_search.h"
#include "program/live/vehicle_routing_table.h"
#include "program/live/video_set_dlg.h"
#include "program/shell/window_sequence.h"
#include "support/base/seam.h"
#include "tests/testing/fast_clock.h"
#include "tests/testing/home.h"
#include "tests/testing/own_line.h"
#include "tests/testing/test.h"
#include "tests/testing/visible.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr quint32 mayBeDone = 2760, notConfirmed = 2574;

/// An administrator of tankers who has signed in, and who agrees to whatever is asked.
struct Program
{
    explicit Program(int vehicles = 12) : platform({.vehicles = vehicles, .tankers = true})
    {
        RememberedUsers().remember(u"127.0.0.1"_s, platform.port(), u"admin"_s,
                                   QLatin1String(DemoPlatform::Password));
        showMessage.provide([this](const QString& text, const QString&, MessageKind) {
            told += text + u'\n';
            return true;
        });
        askBeforeLeaving.provide([](auto&&...) { return Leaving::Keep; });
        app.settings.clientMode = ClientMode::Locks;
        windows.emplace(app);
        // Nobody looks at windows and notes here: what failed is read as soon as it is told.
        QObject::connect(&app.failures, &Failures::told, &app, [this] {
            const Failure& last = app.failures.unread().back();
            told += last.subject() + u": "_s + last.text() + u'\n';
        });
        signIn();
        vehicle = app.devices.GetDeviceNode(DeviceId(platform.devices()[1].PUID))->device;
        readers = {vehicle};
        for (const DEVICE_NODE& node : app.devices.GetDeviceNodes(vehicle.PUID))
            names << node.device.PUName << node.device.GUName;
    }
    ~Program()
    {
        showMessage.provide({});
        askBeforeLeaving.provide({});
    }

    void signIn()
    {
        QTRY_VERIFY(visible<CLoginDlg>());
        visible<CLoginDlg>()->findChild<QPushButton*>()->click();
        QTRY_VERIFY(visible<CMainFrame>() && app.intake.isReady());
        tree = visible<CMainFrame>()->findChild<CDeviceTreeCtrl*>();
    }
    static void click(const QWidget* window, quint32 text)
    {
        const auto buttons = window->findChildren<QPushButton*>();
        const auto found = std::ranges::find_if(buttons, [text](const QPushButton* button) {
            return button->isVisible() && button->text() == LoadText(text);
        });
        QVERIFY(found != buttons.end());
        QTRY_VERIFY((*found)->isEnabled());
        (*found)->click();
    }
    /// Whether everything that was ordered has come to its end.
    bool isQuiet()
    {
        bool quiet = false;
        QObject context;
        app.deliveries.afterAll(&context, [&quiet] { quiet = true; });
        return quiet && app.deliveries.names(Deliveries::End::Session).isEmpty();
    }

    bool isUnsealed() const
    {
        const LockReport* report = app.locks.find(vehicle.PUID);
        return report && report->state.state == Unsealed;
    }
    /// Whether the operator was told of the vehicle, or of one of its channels.
    bool isTold() const
    {
        return std::ranges::any_of(names, [this](const QString& name) { return told.contains(name); });
    }

    const Home home;
    DemoPlatform platform;
    CDunmarrowApp app;
    std::optional<WindowSequence> windows;
    CDeviceTreeCtrl* tree = nullptr;
    VideoRequest vehicle;
    std::vector<VideoRequest> readers; ///< of a message
    QStringList names;                 ///< of it and its channels
    QString told;                      ///< what failed, and what was asked
};

/// What an operator orders, in a window that is closed at once.
struct Order
{
    QByteArray command; ///< what the platform gets
    /// Makes it ready, and returns what gives it.
    std::function<std::function<void()>(Program&)> prepare;
};

const Order settings{"SetOsdSet", [](Program& program) -> std::function<void()> {
                         auto window = visible<CMainFrame>()->findChild<CPageRemoteParam*>();
                         auto page = window->findChild<CDisplayLive*>();
                         program.app.SetUpDevice(program.vehicle);
                         window->SelectPage(page);
                         [&] { QTRY_VERIFY(page->canSet()); }();
                         auto name = page->findChild<QLineEdit*>();
                         name->setText(name->text() == u"a"_s ? u"b"_s : u"a"_s);
                         return [page, window] {
                             page->save();
                             window->close();
                         };
                     }};
const Order stations{"SETPuMapGasStation", [](Program& program) -> std::function<void()> {
                         emit program.tree->assignStations(program.vehicle);
                         auto window = visible<CVehicleRoutingTable>();
                         const auto modes = window->findChildren<QRadioButton*>();
                         [&] { QTRY_VERIFY(modes[1]->isEnabled()); }();
                         modes[modes[1]->isChecked() ? 0 : 1]->click();
                         return [window] {
                             Program::click(window, 1335);
                             window->close();
                         };
                     }};
const Order message{"PUMessage", [](Program& program) -> std::function<void()> {
                        emit program.tree->writeToVehicles(program.readers);
                        auto window = visible<CDlgSMSAndRegionalSearchVehicles>();
                        for (auto text : window->findChildren<QPlainTextEdit*>()) {
                            if (!text->isReadOnly())
                                text->setPlainText(u"Turn back"_s);
                        }
                        return [window] {
                            Program::click(window, 1052);
                            window->close();
                        };
                    }};
const Order colours{"SetColorSet", [](Program& program) -> std::function<void()> {
                        auto panel = std::make_shared<CVideoSetDlg>(program.app);
                        panel->ShowCamera(
                            program.app.devices.FindNodeById(program.vehicle.PUID.channel("001"))->device);
                        panel->show();
                        QSlider* slider = panel->findChildren<QSlider*>()[1];
                        [&] { QTRY_VERIFY(slider->isEnabled()); }();
                        return [panel, slider] {
                            slider->setValue(slider->value() == 20 ? 40 : 20);
                            panel->hide();
                        };
                    }};
const Order sealing{"LkCtrlCMDLock", [](Program& program) -> std::function<void()> {
                        GetValueLock(program.app.library, program.vehicle, {true, true, true, true});
                        [&] { QTRY_VERIFY(program.isUnsealed()); }();
                        return [&program] {
                            program.app.lockOrders.give(LockOrder::Kind::Seal, {{program.vehicle.PUID}}, 1);
                        };
                    }};
const Order output{"IoControl", [](Program& program) -> std::function<void()> {
                       for (const DEVICE_NODE& node :
                            program.app.devices.GetDeviceNodes(program.vehicle.PUID)) {
                           if (node.device.GUType == ChannelType::AlarmOutput)
                               program.tree->select(node.device.GUID);
                       }
                       return [&program] {
                           QContextMenuEvent event(QContextMenuEvent::Keyboard, {}, {});
                           QCoreApplication::sendEvent(program.tree->viewport(), &event);
                           for (QAction* action : visible<QMenu>()->actions()) {
                               if (action->text() == LoadText(208))
                                   action->trigger();
                           }
                           visible<QMenu>()->close();
                       };
                   }};
} // namespace

/// What is told of an order is true, and nothing is done later that was told as failed.
class OrdersTest : public Test
{
    Q_OBJECT

public:
    static void initMain() { OwnLine::isolate(); }

private slots:
    void initTestCase()
    {
        Clock::advance(1ms); // threads look at the clock often from now on
        Theme::apply();
    }
    void whatIsToldIsTrue_data();
    void whatIsToldIsTrue();
    void loggingOutKeepsMessagesBack();
};

void OrdersTest::whatIsToldIsTrue_data()
{
    QTest::addColumn<const Order*>("order");
    QTest::newRow("settings of a device") << &settings;
    QTest::newRow("stations") << &stations;
    QTest::newRow("message") << &message;
    QTest::newRow("colours") << &colours;
    QTest::newRow("locks") << &sealing;
    QTest::newRow("output") << &output;
}

void OrdersTest::whatIsToldIsTrue()
{
    QFETCH(const Order*, order);
    Program program;
    const auto give = [&](const DemoReply& reply) {
        const auto send = order->prepare(program);
        program.platform.reply(order->command, reply, 1);
        program.told.clear();
        std::optional<FastClock> clock;
        if (reply.silent)
            clock.emplace();
        send();
        QTRY_VERIFY(program.isQuiet());
    };
    const auto isTold = [&] { return program.isTold(); };
    const auto isCalledUnknown = [&] {
        return program.told.contains(LoadText(mayBeDone)) || program.told.contains(LoadText(notConfirmed));
    };
    give({});
    QVERIFY2(!isTold(), qPrintable(program.told));
    give({.code = 1});
    QVERIFY2(isTold() && !isCalledUnknown(), qPrintable(program.told));
    give({.silent = true});
    QVERIFY2(isTold(), qPrintable(program.told));
    give({.cutAfter = 0}); // it is done, but nobody says so
    QVERIFY2(!isTold() || isCalledUnknown(), qPrintable(program.told));

    // The operator logs out before there is an answer, and reads what came of it before the next login.
    QTRY_VERIFY(program.app.intake.isReady());
    const auto last = order->prepare(program);
    program.platform.reply(order->command, {.silent = true}, 1);
    program.told.clear();
    last();
    visible<CToolBarDlg>()->button(CToolBarDlg::Logout)->click();
    {
        const FastClock clock;
        QTRY_VERIFY(visible<CLoginDlg>());
        QTRY_VERIFY2(isTold(), qPrintable(program.told));
    }

    if (!OwnLine::open())
        QSKIP("This machine allows no network of the test's own, whose line could be cut");
    program.signIn();
    const auto late = order->prepare(program);
    program.platform.reply(order->command, {}, 0);
    const size_t before = program.platform.received(order->command).size();
    program.told.clear();
    QVERIFY(OwnLine::cut());
    late();
    {
        const FastClock clock;
        QTRY_VERIFY(isTold());
        QTest::qWait(1500);
    }
    QVERIFY(OwnLine::open());
    // The system tries again at ever longer intervals, which are seconds by now.
    QVERIFY(
        !QTest::qWaitFor([&] { return program.platform.received(order->command).size() > before; }, 4000));
}

/// However long another order holds up the end of the session, of which a window tells.
void OrdersTest::loggingOutKeepsMessagesBack()
{
    Program program(24);
    program.readers = program.app.devices.GetVideoRequests(true);
    const auto sent = [&program] { return program.platform.received("PUMessage").size(); };
    program.platform.reply("PUMessage", {.delay = 2s});
    message.prepare(program)();
    QTRY_COMPARE(sent(), GroupRequests::Most);
    auto other = program.app.deliveries.begin();
    program.told.clear();
    visible<CToolBarDlg>()->button(CToolBarDlg::Logout)->click();
    QTRY_VERIFY(visible<CSplashDlg>());
    QVERIFY(!QTest::qWaitFor([&sent] { return sent() > GroupRequests::Most; }, 2000));
    other.reset();
    QTRY_VERIFY(visible<CLoginDlg>());
    QVERIFY(!visible<CSplashDlg>());
    QCOMPARE(size_t(program.told.count(LoadText(1056))), program.readers.size() - GroupRequests::Most);
    QVERIFY(!program.told.contains(LoadText(mayBeDone)));
}

QTEST_MAIN(OrdersTest)
#include "tst_orders.moc"
