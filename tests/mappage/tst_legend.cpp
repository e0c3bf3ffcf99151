// The legend in both languages and at two resolutions.

#include <QPainter>

#include "langstrings/language.h"
#include "mapengine/render/render_manager.h"
#include "mappage/legend.h"
#include "support/base/files.h"
#include "tests/testing/kept_picture.h"
#include "tests/testing/test.h"

using namespace Qt::StringLiterals;

class LegendTest : public Test
{
    Q_OBJECT

private slots:
    void explainsPins();
};

void LegendTest::explainsPins()
{
    const QSize size = legendSize;
    QImage sheet(3 * size.width(), 4 * size.height(), QImage::Format_RGB32);
    sheet.fill(QColor(0xffd6dcce));
    QPainter painter(&sheet);
    QFont font;
    font.setFamilies({u"Open Sans"_s, u"WenQuanYi Micro Hei"_s});
    painter.setFont(font);
    for (const int zoom : {1, 2}) {
        CRenderManager::DeleteObject();
        CRenderManager::SetDpi(96 * zoom, 96 * zoom);
        CRenderManager::GetRenderManager().InitRoot(Folders::data() + "/sysdata/symbol"_L1);
        QVERIFY(CRenderManager::GetRenderManager().Load(u"google"_s));
        int top = 0;
        for (const QString& file : {u"CHS/VelmoraChs.xml"_s, u"ENG/VelmoraEng.xml"_s}) {
            const int language = InitLanguageLibW(Folders::data() + "/Language/"_L1 + file);
            QVERIFY(language);
            painter.resetTransform();
            painter.translate(zoom == 1 ? 0 : size.width(), top);
            painter.scale(zoom, zoom);
            drawLegend(painter, [&](quint32 number) { return LoadStringFromXmlW(language, number); });
            ReleaseLanguageLib(language);
            top += 2 * size.height();
        }
    }
    painter.end();
    comparePicture(sheet, u"legend.png"_s);
}

QTEST_MAIN(LegendTest)
#include "tst_legend.moc"
