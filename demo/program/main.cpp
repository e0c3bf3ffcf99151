#include <csignal>
#include <cstdio>

#include <QCommandLineParser>
#include <QGuiApplication>

#include "demo/demo_platform.h"

using namespace Qt::StringLiterals;

int main(int argc, char* argv[])
{
    // Pictures are drawn, but never shown.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);

    QCommandLineParser parser;
    parser.setApplicationDescription(
        u"A platform with a moving fleet, to sign in to. Users: admin, operator, guest; password: %1"_s.arg(
            QLatin1String(DemoPlatform::Password)));
    parser.addHelpOption();
    parser.addOption(
        {u"port"_s, u"Port of the session; the five after it are used too. 0: any"_s, u"N"_s, u"9000"_s});
    parser.addOption({u"vehicles"_s, u"Size of the fleet"_s, u"N"_s, u"60"_s});
    parser.addOption({u"seed"_s, u"The same seed makes the same fleet"_s, u"N"_s, u"1"_s});
    parser.addOption({u"tankers"_s, u"Every vehicle has electronic locks"_s});
    parser.addOption({u"height"_s, u"Height of live pictures, 360 or 720"_s, u"N"_s, u"360"_s});
    parser.addOption({u"firmware"_s, u"Starts an FTP server from which devices fetch firmware"_s});
    const DemoOptions usual;
    parser.addOption({u"alarms"_s, u"Alarms a day in the past"_s, u"N"_s, QString::number(usual.alarmsADay)});
    parser.addOption({u"alarm-pace"_s, u"Times as many new alarms as usual"_s, u"N"_s, u"1"_s});
    parser.addOption({u"snapshots"_s, u"Seconds between the pictures that cameras take by schedule"_s, u"N"_s,
                      QString::number(usual.snapshotSeconds)});
    parser.process(application);

    const DemoPlatform platform({.vehicles = parser.value(u"vehicles"_s).toInt(),
                                 .seed = parser.value(u"seed"_s).toUInt(),
                                 .port = quint16(parser.value(u"port"_s).toUInt()),
                                 .lively = true,
                                 .tankers = parser.isSet(u"tankers"_s),
                                 .pictureHeight = parser.value(u"height"_s).toInt(),
                                 .alarmsADay = parser.value(u"alarms"_s).toInt(),
                                 .alarmPace = std::max(1, parser.value(u"alarm-pace"_s).toInt()),
                                 .snapshotSeconds = std::max(1, parser.value(u"snapshots"_s).toInt()),
                                 .firmwareServer = parser.isSet(u"firmware"_s)});
    if (platform.port() == 0) {
        std::fprintf(stderr, "Port %s or one of the five after it is taken.\n",
                     qPrintable(parser.value(u"port"_s)));
        return 1;
    }
    std::printf("session %d, device commands %d, media %d and %d, recordings %d, map %d\n", platform.port(),
                platform.port() + 1, platform.port() + 2, platform.port() + 3, platform.port() + 4,
                platform.port() + 5);
    std::fflush(stdout);

    std::signal(SIGINT, [](int) { std::_Exit(0); });
    std::signal(SIGTERM, [](int) { std::_Exit(0); });
    return QGuiApplication::exec();
}
