#include <QDragEnterEvent>
#include <QDropEvent>
#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QPushButton>
#include <QSignalSpy>
#include <QTimer>
#include <QTreeWidget>

#include "program/alarmlog/pre_project.h"
#include "program/alarmlog/pre_project_step.h"
#include "program/controls/texts.h"
#include "program/controls/unsaved_changes.h"
#include "program/live/page_preview.h"
#include "program/views/dragged_node.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "tests/program/live/client.h"

using namespace Qt::StringLiterals;

namespace {
QString file()
{
    return Folders::settings() + "/TreeData.db"_L1;
}

PlanStep step(const QString& name)
{
    return {name, 10, 4, {{u"1"_s, u"前"_s, u"粤B"_s}, {u"2"_s, u"b"_s, {}}}};
}

QPushButton* buttonOf(const QWidget& window, quint32 text)
{
    for (auto button : window.findChildren<QPushButton*>()) {
        if (button->text() == LoadText(text))
            return button;
    }
    return nullptr;
}
} // namespace

class PlansTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void plansAreKept();
    void aPlanRunsStepByStep();
    void plansArePutTogether();
    void aFullDiskKeepsNobody();
    void aPlanIsSeen();
};

void PlansTest::plansAreKept()
{
    const Home home;
    PreviewPlans plans;
    plans.read();
    QVERIFY(plans.all().empty());
    PlanStep full = step(u"S"_s);
    full.windows.resize(20);
    const std::vector<PreviewPlan> two{{u"早班 €"_s, {step(u"一"_s), full}}, {u"B"_s, {}}};
    QVERIFY(plans.save(two));
    const auto kept = readFile(file());
    QVERIFY(kept->contains("<PicStruct command=\"0\">") && kept->contains("<nWndSplit>4</nWndSplit>"));
    PreviewPlans later;
    later.read();
    QCOMPARE(later.all().size(), 2);
    QCOMPARE(later.all()[0].ProjectName, two[0].ProjectName);
    QVERIFY(later.all()[0].steps[0] == two[0].steps[0]);
    QCOMPARE(later.all()[0].steps[1].windows.size(), 16);
    // A layout that there isn't is that of four windows.
    QVERIFY(writeFile(file(), QByteArray(*kept).replace("<nWndSplit>4<", "<nWndSplit>12<")));
    later.read();
    QCOMPARE(later.all()[0].steps[0].nWndSplit, 4);

    // A full disk changes nothing, in the file or in what runs.
    QFile::remove(file());
    QVERIFY(QDir().mkpath(file() + "/x"_L1)); // cannot be replaced
    QString error;
    QVERIFY(!later.save({}, &error) && !error.isEmpty());
    QCOMPARE(later.all().size(), 2);
}

void PlansTest::aPlanRunsStepByStep()
{
    const Home home;
    PreviewPlans plans;
    QStringList seen;
    connect(&plans, &PreviewPlans::stepBegan, this, [&](const PlanStep& step) { seen += step.StepName; });
    connect(&plans, &PreviewPlans::stopped, this, [&] { seen += u"-"_s; });
    const std::vector<PlanStep> steps{step(u"1"_s), step(u"2"_s), step(u"3"_s)};
    QVERIFY(plans.save({{u"A"_s, steps}, {u"AB (3)"_s, steps}, {u"empty"_s, {}}}));

    plans.start(0);
    for (int i = 0; i < 4; ++i)
        plans.showNextStep();
    plans.pause();
    plans.showNextStep(); // nothing runs
    plans.start(0);
    QCOMPARE(seen.join(u' '), u"1 2 3 1 2 3"_s);

    // Saving begins anew with the plan of the same name, wherever it stands.
    seen.clear();
    QVERIFY(plans.save({{u"AB (3)"_s, steps}, {u"A"_s, steps}}));
    QCOMPARE(seen.join(u' '), u"- 1"_s);
    QCOMPARE(plans.running(), 1);
    QVERIFY(plans.save({{u"AB (3)"_s, steps}}));
    QVERIFY(!plans.running());
    plans.stop();
    QCOMPARE(seen.join(u' '), u"- 1 -"_s);

    // Names may repeat.
    QVERIFY(plans.save({{u"A"_s, steps}, {u"A"_s, steps}}));
    plans.start(1);
    QVERIFY(plans.save({{u"new"_s, steps}, {u"A"_s, steps}, {u"A"_s, steps}}));
    QCOMPARE(plans.running(), 2);
    QVERIFY(plans.save({{u"A"_s, steps}}));
    QCOMPARE(plans.running(), 0);

    // A paused plan stays paused, and what it shows stays in view.
    plans.pause();
    seen.clear();
    QVERIFY(plans.save({{u"new"_s, steps}, {u"A"_s, steps}}));
    QCOMPARE(seen, QStringList());
    plans.start(1);
    QCOMPARE(seen, QStringList(u"2"_s));
}

void PlansTest::plansArePutTogether()
{
    Client client;
    CPreProject page(client.app);
    page.resize(900, 600);
    page.show();
    page.load();
    const auto lists = page.findChildren<QTreeWidget*>();
    auto name = page.findChild<QLineEdit*>();
    QVERIFY(page.mayClose()); // nothing changed: no question

    // A plan needs a name, and nothing else is done until it has one.
    buttonOf(page, 624)->click();
    QTest::keyClick(name, Qt::Key_Return);
    QVERIFY(name->isVisible());
    buttonOf(page, 628)->click();
    name->setText(u"夜班"_s);
    QTest::keyClick(name, Qt::Key_Return);
    QVERIFY(!name->isVisible());
    QCOMPARE(lists[0]->topLevelItem(0)->text(0), u"夜班"_s);

    // A step with a camera dragged into its second window; windows beyond the split are not kept.
    const VideoRequest camera = client.cameras[0];
    QTimer::singleShot(0, this, [&] {
        auto editor = page.findChild<CPreProjectStep*>();
        auto preview = editor->findChild<StepPreview*>();
        const auto drop = [&](const QPointF& place) {
            const std::unique_ptr<QMimeData> data(dragNode(camera.GUID));
            QDragEnterEvent enter(place.toPoint(), Qt::CopyAction, data.get(), Qt::LeftButton, {});
            QApplication::sendEvent(preview, &enter);
            QVERIFY(enter.isAccepted());
            QDropEvent event(place, Qt::CopyAction, data.get(), Qt::LeftButton, {});
            QApplication::sendEvent(preview, &event);
        };
        preview->SetSplitMode(9);
        drop({preview->width() - 5.0, preview->height() - 5.0});
        preview->SetSplitMode(4);
        drop({preview->width() - 5.0, 5});
        editor->findChildren<QLineEdit*>().last()->setText(u"3"_s);
        buttonOf(*editor, 631)->click();
    });
    buttonOf(page, 628)->click();
    QCOMPARE(lists[1]->topLevelItemCount(), 1);
    QCOMPARE(lists[0]->topLevelItem(0)->text(1), u"1"_s);
    QVERIFY(client.app.plans.all().empty());
    // Who changes their mind about closing loses nothing.
    QVERIFY(!page.mayClose());
    QVERIFY(page.save());
    const PlanStep kept = client.app.plans.all().at(0).steps.at(0);
    QCOMPARE(kept.nInterval, 5);
    QCOMPARE(kept.windows.size(), 4);
    QCOMPARE(kept.windows[1].DeviceID, camera.GUID.text());
    QVERIFY(kept.windows[0].DeviceID.isEmpty() && kept.windows[3].DeviceID.isEmpty());
    QVERIFY(page.mayClose());

    // The state of the plan that runs.
    client.app.plans.start(0);
    QCOMPARE(lists[0]->topLevelItem(0)->text(2), LoadText(380));
    client.app.plans.pause();
    QCOMPARE(lists[0]->topLevelItem(0)->text(2), LoadText(881));
}

void PlansTest::aFullDiskKeepsNobody()
{
    Client client;
    QVERIFY(QDir().mkpath(file() + "/x"_L1)); // cannot be replaced
    CPreProject page(client.app);
    page.load();
    buttonOf(page, 624)->click();
    page.findChild<QLineEdit*>()->setText(u"夜班"_s);
    buttonOf(page, 893)->click();

    const std::pair<Leaving, bool> answers[] = {
        {Leaving::Stay, false}, {Leaving::Keep, false}, {Leaving::Drop, true}};
    for (const auto& [answer, closes] : answers) {
        const auto before = askBeforeLeaving.provide([answer = answer](auto&&...) { return answer; });
        QCOMPARE(page.mayClose(), closes);
        askBeforeLeaving.provide(before);
    }
    QVERIFY(std::ranges::any_of(page.findChildren<QLabel*>(), [](const QLabel* label) {
        return label->text().startsWith(LoadText(1903).trimmed());
    }));
}

void PlansTest::aPlanIsSeen()
{
    Client client;
    CPagePreview page(client.app);
    page.resize(1400, 860);
    page.show();
    const auto show = [&client](size_t camera) {
        return PlanStep{u"s"_s, 1, 1, {{client.cameras[camera].GUID.text(), {}, {}}}};
    };
    QVERIFY(client.app.plans.save({{u"A"_s, {show(0), show(1)}}}));
    CMngPicture& pictures = page.middle().pictureGrid();
    const auto seen = [&pictures] { return pictures.GetGridWindow(0)->GetVideoRequest().GUID; };

    CProjectTree& tree = page.left().plans();
    emit tree.itemDoubleClicked(tree.topLevelItem(0)->child(0), 0);
    QVERIFY(page.middle().showsPictures());
    QCOMPARE(seen(), client.cameras[0].GUID);
    QTRY_COMPARE_WITH_TIMEOUT(seen(), client.cameras[1].GUID, 20'000);
    QTRY_COMPARE_WITH_TIMEOUT(seen(), client.cameras[0].GUID, 20'000);
    // Whoever looked at other pages sees it again.
    QTRY_COMPARE_WITH_TIMEOUT(pictures.split().first, 1, 20'000);
    pictures.NextPage();
    QVERIFY(!pictures.GetGridWindow(0)->isVisible());
    QTRY_VERIFY_WITH_TIMEOUT(pictures.GetGridWindow(0)->isVisible(), 20'000);
    page.ClosePage();
    QVERIFY(seen().isEmpty() && !client.app.plans.running());
}

QTEST_MAIN(PlansTest)
#include "tst_plans.moc"
