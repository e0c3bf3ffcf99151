#include <QDir>
#include <QVBoxLayout>

#include "program/controls/png_button.h"
#include "program/live/live_tool_bar.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
/// The live windows with their tool bar, as the live page has them.
struct Page : QWidget
{
    explicit Page(CDunmarrowApp& app) : grid(new CMngPreview(app)), toolBar(new CToolbarPreview(app, *grid))
    {
        auto layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(0);
        layout->addWidget(grid, 1);
        layout->addWidget(toolBar);
        resize(1400, 860);
        show();
    }

    bool isPlaying(int windows) const
    {
        int playing = 0;
        for (int i = 0; i < CMngPreview::Windows; ++i) {
            const LiveVideo* video = grid->GetGridWindow(i)->liveVideo();
            playing += video && video->isRunning();
        }
        return playing == windows;
    }
    void save(const QString& name)
    {
        const QDir folder(QCoreApplication::applicationDirPath() + "/../pictures"_L1);
        folder.mkpath(u"."_s);
        QVERIFY(grab().save(folder.filePath(u"live-%1.png"_s.arg(name))));
    }

    CMngPreview* grid;
    CToolbarPreview* toolBar;
};
} // namespace

class LiveWindowsTest : public Test
{
    Q_OBJECT

private slots:
    void initTestCase() { Theme::apply(); }
    void pictures();
};

void LiveWindowsTest::pictures()
{
    Client client({.vehicles = 12});
    Page page(client.app);
    page.grid->SetSplit(9, 0);
    page.grid->OpenChannels({client.cameras.begin(), client.cameras.begin() + 8});
    QTRY_VERIFY_WITH_TIMEOUT(page.isPlaying(8), 20'000);
    QTest::qWait(3000);
    page.save(u"9"_s);
}

QTEST_MAIN(LiveWindowsTest)
#include "tst_live_windows.moc"
