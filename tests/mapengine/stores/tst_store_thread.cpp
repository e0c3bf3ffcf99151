// Threads of stores at the end of a program.

#include <QCoreApplication>
#include <QElapsedTimer>

#include "mapengine/stores/engine/store_thread.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;

class StoreThreadTest : public Test
{
    Q_OBJECT

private slots:
    void programsEndAfterTheirStores();
};

/// Unless one never answers.
void StoreThreadTest::programsEndAfterTheirStores()
{
    const auto endWith = [](std::chrono::milliseconds work) {
        const auto done = std::make_shared<std::atomic<bool>>();
        int count = 0;
        QCoreApplication application(count, nullptr);
        StoreThread([] {}).Post([=](StoreThread::Task&) {
            std::this_thread::sleep_for(work);
            *done = true;
            return true;
        });
        return done;
    };
    QVERIFY(*endWith(300ms));
    QVERIFY(!*endWith(20s));
}

QTEST_APPLESS_MAIN(StoreThreadTest)
#include "tst_store_thread.moc"
