// Makes the workspace that the operator's program shows under the fleet:
//   demo-layers DOCUMENT FOLDER     writes the data, and beside it company.wsp, which says what the document
//   says

#include <cstdio>

#include <QDir>
#include <QFile>
#include <QGuiApplication>

#include "demo/layers/town_data.h"
#include "mapengine/map/core/geo_map.h"

using namespace Qt::StringLiterals;

namespace {

/// Saves itself once all layers have opened their data, which tells how far it reaches.
class CompanyMap : public CGeoMap
{
public:
    CompanyMap(const QString& document, const QString& workspace) : workspace(workspace)
    {
        QString error;
        if (!LoadMapFile(document, &error))
            end(error);
        waiting = GetGeoLayerList()->GetLayerCount() - 1; // none for the decoration layer
    }

private:
    void OnLayerOpen(CGeoLayer& layer, const QString& error) override
    {
        if (!error.isEmpty())
            end(layer.GetLayerName() + u": "_s + error);
        if (--waiting > 0)
            return;
        QString failure;
        SaveToWsp(workspace, &failure);
        end(failure);
    }

    static void end(const QString& error)
    {
        if (!error.isEmpty())
            std::fprintf(stderr, "%s\n", qPrintable(error));
        std::fflush(stderr);
        _Exit(error.isEmpty() ? 0 : 1);
    }

    QString workspace;
    int waiting = 0;
};

} // namespace

int main(int argc, char* argv[])
{
    QGuiApplication application(argc, argv);
    if (argc != 3)
        return 2;
    const QString folder = QFile::decodeName(argv[2]), document = folder + u"/company.xml"_s;
    QDir().mkpath(folder);
    QFile::remove(document);
    QString failed = demo::writeTownData(folder);
    if (failed.isEmpty() && !QFile::copy(QFile::decodeName(argv[1]), document))
        failed = document;
    if (!failed.isEmpty()) {
        std::fprintf(stderr, "%s can't be written\n", qPrintable(failed));
        return 1;
    }
    const CompanyMap map(document, folder + u"/company.wsp"_s);
    return QGuiApplication::exec();
}
