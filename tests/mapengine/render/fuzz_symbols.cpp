// Symbol files of any content can be read, and every style in them drawn.

#include "mapengine/render/geo_render.h"
#include "mapengine/render/symbol_reader.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const QByteArray shapes = readFile(u"seeds/symbols/every_kind.sp"_s).value_or(QByteArray());
    // Made on the first call and kept for the later ones, so that the folder is set up and the
    // picture created once per process, not once per input.
    static CGeoRender& render = *[] {
        CRenderManager::GetRenderManager().InitRoot(u"seeds"_s); // for the built-in styles
        auto* made = new CGeoRender;
        made->CreateRender(40, 40);
        return made;
    }();

    // The manager hands its library out as const, but the symbols have to be filled in right
    // there, since the renderer below is told only their id and scale.
    auto& library = const_cast<CSymbolLib&>(CRenderManager::GetRenderManager().GetSymbolLib());
    // The library outlives one call. Symbols of the last input have to go first, or a failure
    // would depend on the inputs before it.
    library = CSymbolLib();
    const QByteArrayView file(data, qsizetype(size));
    readShapes(file, library);
    readShapes(shapes, library); // what the file refers to
    readSymbols(file, library);

    const std::vector<QPointF> corners = {{5, 5}, {30, 8}, {20, 35}};
    for (const auto& [key, type] : library.lineTypes) {
        render.SetLineType(key.id, key.scale);
        render.DrawLines(corners, true);
    }
    for (const auto& [key, type] : library.fillTypes) {
        render.SetFillType(key.id, key.scale);
        render.FillCircle({20, 20}, 15, 8);
    }
    for (const auto& [key, type] : library.pointTypes) {
        render.SetPointType(key.id, key.scale);
        render.DrawPoint({20, 20}, 30, AlignCenter);
    }
    for (const auto& [key, style] : library.labelStyles) {
        render.SetLabelStyle(key.id, key.scale);
        render.DrawString(5, 20, u"A路");
    }
    return 0;
}
