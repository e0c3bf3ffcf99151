#include <QTemporaryDir>

#include "mapengine/map/themes/color_relief.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const QTemporaryDir folder;
    const QString path = folder.filePath(u"colours.txt"_s);
    if (!writeFile(path, QByteArray(reinterpret_cast<const char*>(data), qsizetype(size))))
        __builtin_trap();
    CColorRelief relief(-5, 9000, -9999);
    relief.LoadFromColorFile(path);
    for (const double height : {-1e308, -9999.0, 0.0, 5.0, 1e308, std::nan("")})
        relief.GetRGBA(height);
    return 0;
}
