// Starts the host window by hand:
//   map_workshop [DOCUMENT]     without one with the map of a company in the demo's town

#include <QApplication>

#include "mapengine/mapwindow/map_text.h"
#include "support/base/files.h"
#include "tests/mapengine/map_workshop.h"

using namespace Qt::StringLiterals;

int main(int argc, char* argv[])
{
    QApplication application(argc, argv);
    CGeoRender::InitRenderContext();
    CRenderManager& symbols = CRenderManager::GetRenderManager();
    symbols.InitRoot(Folders::data() + "/sysdata/symbol"_L1);
    if (!symbols.Load(u"google"_s) || !LoadMapTexts(Folders::data() + "/Language/ENG/VelmoraEng.xml"_L1))
        qWarning("symbols or texts are missing");
    MapWorkshop window;
    window.openFile(application.arguments().value(1, QCoreApplication::applicationDirPath() +
                                                         "/../demo/maps/company.xml"_L1));
    return QApplication::exec();
}
