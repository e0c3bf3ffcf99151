#pragma once

#include <QTest>

/// Base of every test class: a warning that the test did not announce with QTest::ignoreMessage fails it.
class Test : public QObject
{
    Q_OBJECT

private slots:
    void init();
};
