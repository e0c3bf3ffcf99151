#pragma once

#include <QApplication>
#include <QTemporaryFile>
#include <QTest>

/// Runs a test on a common screen, with one of twice the resolution beside it.
template <typename TestClass>
int runOnTwoScreens(int argc, char* argv[])
{
    QTemporaryFile screens;
    if (!screens.open())
        return 1;
    screens.write(R"({"screens": [
        {"name": "common", "x": 0, "y": 0, "width": 1000, "height": 800, "logicalDpi": 96, "dpr": 1},
        {"name": "fine", "x": 1000, "y": 0, "width": 1000, "height": 800, "logicalDpi": 96, "dpr": 2}]})");
    screens.close();
    qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + screens.fileName().toLocal8Bit());
    QApplication app(argc, argv);
    TestClass test;
    return QTest::qExec(&test, argc, argv);
}
