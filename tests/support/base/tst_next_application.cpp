// Some hosts end their application, and make another one later.

#include <QCoreApplication>

#include "support/base/background.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;

class NextApplicationTest : public Test
{
    Q_OBJECT

private slots:
    void getsAnswers();
};

void NextApplicationTest::getsAnswers()
{
    for (int i = 0; i < 2; ++i) {
        int count = 1;
        char name[] = "host";
        char* arguments[] = {name, nullptr};
        const QCoreApplication application(count, arguments);
        bool answered = false;
        BackgroundRequest request;
        request.start([] { return true; }, [&](bool answer) { answered = answer; });
        QVERIFY(waitForBackground(1min));
        QCoreApplication::processEvents();
        QVERIFY(answered);
    }
}

QTEST_APPLESS_MAIN(NextApplicationTest)
#include "tst_next_application.moc"
