#pragma once

#include <string>

#include <QTest>

// A test waits for what it expects, however busy the machine is: Qt's own five seconds are too few beside
// others.
#undef QTRY_VERIFY
#define QTRY_VERIFY(condition) QTRY_VERIFY_WITH_TIMEOUT(condition, 60'000)
#undef QTRY_COMPARE
#define QTRY_COMPARE(actual, expected) QTRY_COMPARE_WITH_TIMEOUT(actual, expected, 60'000)

namespace QTest {
/// Failed comparisons show the texts.
template <>
inline char* toString(const std::string& text)
{
    return qstrdup(text.c_str());
}
} // namespace QTest

/// Base of every test class: a warning that the test did not announce with QTest::ignoreMessage fails it.
class Test : public QObject
{
    Q_OBJECT

private slots:
    void init();
};
