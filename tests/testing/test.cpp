#include "tests/testing/test.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

void Test::init()
{
    // The off-screen display says of each thing it lacks that the plugin does not support it.
    QTest::failOnWarning(QRegularExpression(u"^(?!This plugin does not support).+"_s));
}
