// The frame on an overview, where the main map's view hardly fits.

#include <QRectF>

#include "mapengine/mapwindow/geo_drag_nav_frame.h"
#include "tests/testing/test.h"

class NavFrameTest : public Test
{
    Q_OBJECT

private slots:
    void staysInView_data();
    void staysInView();
};

void NavFrameTest::staysInView_data()
{
    QTest::addColumn<QRectF>("frame");
    QTest::addColumn<QRectF>("shown");
    QTest::newRow("inside") << QRectF(50, 20, 60, 30) << QRectF(50, 20, 60, 30);
    QTest::newRow("tiny") << QRectF(100, 50, 4, 2) << QRectF(92, 46, 20, 10);
    QTest::newRow("half outside") << QRectF(-20, 20, 60, 30) << QRectF(0, 20, 40, 30);
    QTest::newRow("left of it") << QRectF(-80, 20, 60, 30) << QRectF(0, 20, 20, 30);
    QTest::newRow("beyond a corner") << QRectF(250, 130, 60, 30) << QRectF(180, 90, 20, 10);
    QTest::newRow("larger") << QRectF(-50, -50, 400, 200) << QRectF(0, 0, 200, 100);
}

void NavFrameTest::staysInView()
{
    QFETCH(const QRectF, frame);
    QTEST(CGeoDragNavFrame::ClampFrameRect(frame, QRectF(0, 0, 200, 100), 20), "shown");
}

QTEST_MAIN(NavFrameTest)
#include "tst_nav_frame.moc"
