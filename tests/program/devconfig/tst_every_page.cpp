#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>

#include "demo/settings/families.h"
#include "program/controls/texts.h"
#include "program/devconfig/page_remote_param.h"
#include "program/pages.h"
#include "support/base/xml.h"
#include "tests/demo/plain_client.h"
#include "tests/program/live/client.h"

using namespace Qt::StringLiterals;

namespace {
/// What changes when the operator changes every control of a page: elements of what the device holds. Those
/// of one camera or input only, the one that is shown.
struct Expected
{
    quint32 page;
    QByteArray elements;
};
const Expected expectations[] = {
    {740, "PackTime"},
};

/// What a device holds: "SubStreamSet 1 SubFps" and its value.
using Held = std::map<QString, QString>;

void collect(const XmlElement& element, const QString& where, Held& held)
{
    const QString id = element.attribute(u"Id");
    if (element.children.empty() || element.name == "AlarmOutManager"_L1 || element.name == "time"_L1) {
        QString value = element.text;
        for (const XmlElement& item : element.children)
            value += item.text + u' ';
        held[where + u' ' + element.name + id] = value;
        return;
    }
    for (const XmlElement& child : element.children)
        collect(child, id.isEmpty() ? where : where + u' ' + id, held);
}

Held heldBy(const DemoPlatform& platform, const DeviceId& device)
{
    Held held;
    for (const demo::Family& family : demo::Family::all()) {
        const bool isOfSession = family.name == "CarFunSet";
        const QByteArray answer = PlainClient(platform, isOfSession ? 0 : 1)
                                      .ask("Get" + family.name + "?CUID=admin&CSGIP=NULL&CSGPORT=0&PUID=" +
                                           device.text().toLatin1() + "&ChannelMask=2147483647&DomainID=1");
        const auto document = parseXml(answer.mid(answer.indexOf("\r\n\r\n") + 4));
        if (document)
            collect(*document, QString::fromLatin1(family.name), held);
    }
    return held;
}

QStringList changes(const Held& before, const Held& after)
{
    QStringList names;
    for (const auto& [name, value] : before) {
        const auto now = after.find(name);
        if (now == after.end() || now->second != value)
            names += name;
    }
    return names;
}

struct Window : Client
{
    Window() : Client({.vehicles = 8}, u"admin"_s)
    {
        app.login.user = u"admin"_s;
        addDevicePages(*window, app);
        window->resize(1200, 900);
    }
    std::vector<DevicePage*> pages() const
    {
        std::vector<DevicePage*> all;
        for (DevicePage* page : window->findChildren<DevicePage*>())
            all.push_back(page);
        return all;
    }
    std::unique_ptr<CPageRemoteParam> window = std::make_unique<CPageRemoteParam>(nullptr);
};

/// Every control that the operator can use, one after the other; those that can be used only after others
/// were ticked, too.
void changeEverything(const QWidget& page)
{
    const auto isUsable = [&page](const QWidget* control) {
        return control->isEnabled() && control->isVisibleTo(&page);
    };
    const QList<QCheckBox*> boxes = page.findChildren<QCheckBox*>();
    QList<QCheckBox*> ticked;
    for (QCheckBox* box : boxes) {
        const bool isForAll = box->text() == LoadText(1006) || box->text() == LoadText(1171);
        if (!isUsable(box) || isForAll)
            continue;
        if (box->isChecked())
            ticked.prepend(box);
        else
            box->click();
    }
    for (QComboBox* box : page.findChildren<QComboBox*>()) {
        if (!isUsable(box) || box->count() < 2)
            continue;
        const int last = box->count() - 1;
        box->setCurrentIndex(box->currentIndex() == last ? 0 : last);
        emit box->activated(box->currentIndex());
    }
    for (QLineEdit* edit : page.findChildren<QLineEdit*>()) {
        if (!isUsable(edit))
            continue;
        for (const QString& text : {u"10.9.8.7"_s, u"77"_s}) {
            const QString before = edit->text();
            edit->setText(text);
            if (edit->hasAcceptableInput() && text != before)
                break;
            edit->setText(before);
        }
    }
    for (QCheckBox* box : ticked) {
        if (isUsable(box))
            box->click();
    }
}
} // namespace

class EveryPageTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void setChangesWhatTheOperatorChanged();
    void silentDevicesHoldUpNobody();
};

void EveryPageTest::setChangesWhatTheOperatorChanged()
{
    Window client;
    const VideoRequest device = client.cameras.front();
    const DeviceId other = client.cameras.back().PUID;
    QVERIFY(device.PUID != other);
    const Held othersBefore = heldBy(client.platform, other);
    client.window->OpenDevice(device);

    for (DevicePage* page : client.pages()) {
        const QByteArray name = LoadText(page->title()).toUtf8();
        if (!page->isForSetting())
            continue;
        client.window->SelectPage(page);
        QTRY_VERIFY2(page->canSet(), name);
        const Held before = heldBy(client.platform, device.PUID);

        const auto set = [page] {
            return page->save() && QTest::qWaitFor([page] { return page->canSet(); }) && !page->hasFailed();
        };
        QVERIFY2(set(), name);
        QCOMPARE(changes(before, heldBy(client.platform, device.PUID)), QStringList());

        changeEverything(*page);
        QVERIFY2(set(), name);
        qInfo() << page->title() << changes(before, heldBy(client.platform, device.PUID));
    }
    QCOMPARE(changes(othersBefore, heldBy(client.platform, other)), QStringList());
}

void EveryPageTest::silentDevicesHoldUpNobody()
{
    Window client;
    const std::vector<DevicePage*> pages = client.pages();
    const VideoRequest silent = client.cameras.front(), next = client.cameras.back();
    client.window->OpenDevice(silent);
    client.window->SelectPage(pages.front());
    QTRY_VERIFY(pages.front()->canSet());
    QStringList notes;
    connect(&client.app, &CDunmarrowApp::note,
            [&notes](NoteKind, const QString& text) { notes.append(text); });

    // Its platform waits with the client for a device that went off line.
    const auto& fleet = client.platform.devices();
    const auto index = std::ranges::find(fleet, silent.PUID.text(), &demo::Device::PUID) - fleet.begin();
    client.platform.raiseAlarm(int(index), 1);
    QTRY_VERIFY(!client.app.devices.GetDeviceNode(silent.PUID)->device.State);
    QVERIFY(pages.front()->save());
    for (size_t click = 1; click <= 50; ++click) {
        client.window->SelectPage(pages[click % pages.size()]);
        QTest::qWait(1);
    }

    // All threads would wait ten seconds for it; the next device's page is there long before.
    client.window->OpenDevice(next);
    client.window->SelectPage(pages.front());
    QTRY_VERIFY_WITH_TIMEOUT(pages.front()->canSet(), 9'000);
    QVERIFY(notes.isEmpty());
    // What was sent is not forgotten.
    QTRY_COMPARE_WITH_TIMEOUT(notes.size(), 1, 30'000);
    QVERIFY(notes.front().contains(silent.PUName));
}

QTEST_MAIN(EveryPageTest)
#include "tst_every_page.moc"
