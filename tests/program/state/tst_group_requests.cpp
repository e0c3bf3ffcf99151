#include <atomic>
#include <memory>
#include <semaphore>
#include <thread>

#include "program/state/group_requests.h"
#include "tests/testing/test.h"

using namespace std::chrono_literals;

class GroupRequestsTest : public Test
{
    Q_OBJECT

private slots:
    void holdsOnlySoManyThreads();
    void waitsForNoWindow();
    void canBeCancelled();
    void mayEndInAnAnswer();
};

void GroupRequestsTest::holdsOnlySoManyThreads()
{
    std::atomic<size_t> running = 0, most = 0;
    std::vector<int> answers;
    GroupRequests requests;
    for (int device = 0; device < 100; ++device) {
        requests.add(
            [&running, &most, device] {
                most = std::max<size_t>(most, ++running);
                std::this_thread::sleep_for(1ms);
                --running;
                return device;
            },
            [&answers, &requests](int device) {
                answers.push_back(device);
                QCOMPARE(requests.done(), answers.size());
                QCOMPARE(requests.all(), 100);
                QCOMPARE(requests.isRunning(), answers.size() < 100);
            });
    }
    QTRY_COMPARE(answers.size(), 100);
    QCOMPARE_LE(most, GroupRequests::Most);
    std::ranges::sort(answers);
    for (int device = 0; device < 100; ++device)
        QCOMPARE(answers[size_t(device)], device);
}

void GroupRequestsTest::waitsForNoWindow()
{
    std::counting_semaphore<> sent(0);
    GroupRequests requests;
    for (size_t i = 0; i < 3 * GroupRequests::Most; ++i) {
        requests.add(
            [&sent] {
                sent.release();
                return 0;
            },
            [](int) {});
    }
    // No events meanwhile.
    for (size_t i = 0; i < 3 * GroupRequests::Most; ++i)
        QVERIFY(sent.try_acquire_for(10s));
    QCOMPARE(requests.done(), 0);
    QTRY_VERIFY(!requests.isRunning());
}

void GroupRequestsTest::canBeCancelled()
{
    std::atomic<int> sent = 0;
    std::counting_semaphore<> silence(0);
    int answers = 0;
    GroupRequests requests;
    const auto count = [&answers](int) { ++answers; };
    for (size_t i = 0; i < 3 * GroupRequests::Most; ++i) {
        requests.add(
            [&sent, &silence] {
                ++sent;
                silence.acquire();
                return 0;
            },
            count);
    }
    QTRY_COMPARE(size_t(sent), GroupRequests::Most);
    requests.cancel();
    QVERIFY(!requests.isRunning());
    requests.add([] { return 0; }, count); // waits for none of them
    QTRY_COMPARE(answers, 1);
    silence.release(GroupRequests::Most);
    QVERIFY(waitForBackground(10s));
    QCoreApplication::processEvents();
    QCOMPARE(answers, 1);
    QCOMPARE(size_t(sent), GroupRequests::Most);
}

void GroupRequestsTest::mayEndInAnAnswer()
{
    auto requests = std::make_unique<GroupRequests>();
    int answers = 0;
    for (int i = 0; i < 20; ++i) {
        requests->add([] { return 0; },
                      [&requests, &answers](int) {
                          ++answers;
                          requests.reset();
                      });
    }
    QTRY_VERIFY(!requests);
    QVERIFY(waitForBackground(10s));
    QCoreApplication::processEvents();
    QCOMPARE(answers, 1);
}

QTEST_MAIN(GroupRequestsTest)
#include "tst_group_requests.moc"
