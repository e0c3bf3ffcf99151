#include <map>

#include <QDirIterator>

#include "program/controls/texts.h"
#include "support/base/time.h"
#include "tests/program/live/client.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

class AlarmRecorderTest : public Test
{
    Q_OBJECT

private slots:
    void recordsUntilAMinuteAfterTheLastAlarm();
    void recordsTheRestOnceOneIsFree();
    void triesAgainAfterAFailure();
    void doesWhatTheProjectSays();
};

namespace {
/// Channel folders in which recordings lie, complete ones alone.
QStringList recordings(const Client& client, bool complete)
{
    QStringList found;
    QDirIterator files(client.app.settings.Record, {complete ? u"*.avi"_s : u"*.part"_s}, QDir::Files,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
        files.next();
        if (files.fileInfo().size() > 0)
            found.append(files.fileInfo().dir().dirName() + files.fileName());
    }
    return found;
}
} // namespace

void AlarmRecorderTest::recordsUntilAMinuteAfterTheLastAlarm()
{
    Client client;
    AlarmRecorder& recorder = client.app.recorder;
    const DeviceId vehicle = client.cameras[0].PUID;
    emit client.app.linkage.RequestAlarmRecord(vehicle, 0b0001);
    recorder.RequestAlarmRecord(vehicle, 0b0010); // another alarm, another camera
    QCOMPARE(recorder.recording(), 2);
    QTRY_COMPARE_WITH_TIMEOUT(recordings(client, false).size(), 2, firstPicture);

    Clock::advance(40s);
    recorder.RequestAlarmRecord(vehicle, 0b0001);
    Clock::advance(30s);
    QTRY_COMPARE(recorder.recording(), 1);
    Clock::advance(40s);
    QTRY_COMPARE(recorder.recording(), 0);
    QTRY_COMPARE(recordings(client, true).size(), 2);

    // Nothing goes on after the user has signed out.
    recorder.RequestAlarmRecord(vehicle, 0b0001);
    client.app.SignOut();
    QCOMPARE(recorder.recording(), 0);
}

void AlarmRecorderTest::recordsTheRestOnceOneIsFree()
{
    Client client({.vehicles = 12});
    AlarmRecorder& recorder = client.app.recorder;
    client.platform.stallStreams(true);
    std::map<DeviceId, int> cameras;
    for (const VideoRequest& camera : client.cameras)
        ++cameras[camera.PUID];
    int asked = 0;
    for (const auto& [vehicle, count] : cameras) {
        if (asked <= AlarmRecorder::MostAtOnce) {
            recorder.RequestAlarmRecord(vehicle, 0b1111);
            asked += std::min(count, 4);
        }
    }
    QVERIFY(asked > AlarmRecorder::MostAtOnce);
    QCOMPARE(recorder.recording(), AlarmRecorder::MostAtOnce);
    Clock::advance(61s);
    QTRY_COMPARE(recorder.recording(), asked - AlarmRecorder::MostAtOnce);

    // The log names those that came late, and those of which no video came.
    const auto logged = [](quint32 text) {
        const auto rows = CDBConnection().QueryLogPage({}, 0, 100).value_or(std::vector<LOG_INFO>());
        return int(std::ranges::count(rows, LoadText(text), &LOG_INFO::MsgContent));
    };
    QTRY_COMPARE(logged(1566), asked - AlarmRecorder::MostAtOnce);
    QTRY_COMPARE(logged(1567), AlarmRecorder::MostAtOnce);
}

void AlarmRecorderTest::triesAgainAfterAFailure()
{
    Client client;
    const QString folder = std::exchange(client.app.settings.Record, u"/dev/null"_s);
    const DeviceId vehicle = client.cameras[0].PUID;
    client.app.recorder.RequestAlarmRecord(vehicle, 0b0001);
    const auto failures = [] {
        const auto rows = CDBConnection().QueryLogPage({}, 0, 100).value_or(std::vector<LOG_INFO>());
        return std::ranges::count(rows, LoadText(1408), &LOG_INFO::MsgContent);
    };
    QTRY_COMPARE_WITH_TIMEOUT(failures(), 1, firstPicture);
    client.app.settings.Record = folder;
    client.app.recorder.RequestAlarmRecord(vehicle, 0b0001);
    QTRY_COMPARE_WITH_TIMEOUT(recordings(client, false).size(), 1, firstPicture);
}

/// From the platform's push to the files.
void AlarmRecorderTest::doesWhatTheProjectSays()
{
    Client client;
    AlarmSet set = ReadAlarmSet();
    set.projects.push_back(
        {.ProName = u"cameras 1 and 2"_s, .nOpenVideo = true, .nRecord = true, .WndShow{true, true}});
    constexpr int speeding = 1537, rowOfSpeeding = 1;
    set.assign(rowOfSpeeding, 1);
    QVERIFY(WriteAlarmSet(set, ClientMode::Ordinary));
    client.app.linkage.setProjects(ReadAlarmSet());
    int opened = 0;
    connect(&client.app.events, &EventDispatcher::showPopupVideo, this,
            [&opened](const DeviceId&, int channels) { opened = channels; });
    client.subscribe();
    client.platform.raiseAlarm(0, speeding + 1);
    client.platform.raiseAlarm(0, speeding);
    QTRY_COMPARE_WITH_TIMEOUT(opened, 0b0011, 10'000);
    QTRY_COMPARE_WITH_TIMEOUT(recordings(client, false).size(), 2, firstPicture);
}

QTEST_MAIN(AlarmRecorderTest)
#include "tst_alarm_recorder.moc"
