#pragma once

#include <string>

#include <QTest>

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
