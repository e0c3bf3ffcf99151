#include <QApplication>
#include <QClipboard>
#include <QLineEdit>

#include "program/controls/time_field.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class TimeFieldTest : public Test
{
    Q_OBJECT

private slots:
    void takesTimesAsPeopleTypeThem_data();
    void takesTimesAsPeopleTypeThem();
    void takesWholeTexts();
};

namespace {
struct Field : TimeField<QDateTimeEdit>
{
    Field() : TimeField(u"yyyy-MM-dd HH:mm:ss"_s)
    {
        setDate({2026, 1, 31});
        setTime({0, 8, 0});
        resize(300, 30);
        show();
    }
    /// Where a character stands.
    QPoint place(int character) const
    {
        QPoint point(0, lineEdit()->height() / 2);
        while (lineEdit()->cursorPositionAt(point) <= character)
            ++point.rx();
        return point - QPoint(1, 0);
    }
    using QAbstractSpinBox::lineEdit;
};
} // namespace

void TimeFieldTest::takesTimesAsPeopleTypeThem_data()
{
    QTest::addColumn<int>("clicked"); // the character
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("expected");
    const auto add = [](const char* name, int clicked, const QString& typed, const QString& expected) {
        QTest::newRow(name) << clicked << typed << expected;
    };
    add("hours", 11, u"09"_s, u"2026-01-31 09:08:00"_s);
    add("minutes, in their middle", 15, u"30"_s, u"2026-01-31 00:30:00"_s);
    add("with colons", 11, u"10:15:25"_s, u"2026-01-31 10:15:25"_s);
    add("without", 12, u"101525"_s, u"2026-01-31 10:15:25"_s);
    add("short parts", 11, u"9:5:1"_s, u"2026-01-31 09:05:01"_s);
    add("all of it", 0, u"2025-02-07 10:15:25"_s, u"2025-02-07 10:15:25"_s);
    add("other separators", 3, u"2025/2/7 10.15"_s, u"2025-02-07 10:15:00"_s);
}

void TimeFieldTest::takesTimesAsPeopleTypeThem()
{
    QFETCH(int, clicked);
    QFETCH(QString, typed);
    for (const bool isDouble : {false, true}) {
        Field field;
        QVERIFY(QTest::qWaitForWindowActive(&field));
        QTest::mouseClick(field.lineEdit(), Qt::LeftButton, {}, field.place(clicked));
        if (isDouble)
            QTest::mouseDClick(field.lineEdit(), Qt::LeftButton, {}, field.place(clicked));
        for (const QChar character : typed) // Shift goes down before its colon
            QTest::keyClick(&field, character.toLatin1(),
                            character == u':' ? Qt::ShiftModifier : Qt::NoModifier);
        field.interpretText();
        QTEST(field.text(), "expected");
    }
}

void TimeFieldTest::takesWholeTexts()
{
    const QString whole = u"2025-02-07 10:15:25"_s;
    Field field;
    QVERIFY(QTest::qWaitForWindowActive(&field));
    field.selectAll();
    QTest::keyClicks(&field, whole);
    QCOMPARE(field.text(), whole);

    field.setTime({1, 2, 3});
    QTest::mouseClick(field.lineEdit(), Qt::LeftButton, {}, field.place(15));
    QApplication::clipboard()->setText(whole + u'\n'); // a cell of a table
    QTest::keyClick(&field, Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(field.text(), whole);

    QTest::mouseClick(field.lineEdit(), Qt::LeftButton, {}, field.place(15));
    QApplication::clipboard()->setText(u"42"_s); // only a part
    QTest::keyClick(&field, Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(field.text(), u"2025-02-07 10:42:25"_s);
}

QTEST_MAIN(TimeFieldTest)
#include "tst_time_field.moc"
