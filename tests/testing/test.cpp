#include "tests/testing/test.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

void Test::init()
{
    QTest::failOnWarning(QRegularExpression(u"."_s));
}
