#include "platform/render/point_picture.h"

#include "platform/render/geo_render.h"

PointPicture::PointPicture(uint32_t pointType)
{
    const int reach = CRenderManager::m_RenderContex.dpiX / 2; // symbols are an inch wide at most
    CGeoRender render;
    if (!render.CreateRender(2 * reach, 2 * reach))
        return;
    render.SetPointType(pointType, 0);
    render.DrawPoint({double(reach), double(reach)}, 0, AlignCenter);

    const QImage drawn = render.GetRender()->GetImage();
    QRect used;
    for (int y = 0; y < drawn.height(); ++y) {
        const auto* row = reinterpret_cast<const QRgb*>(drawn.constScanLine(y));
        for (int x = 0; x < drawn.width(); ++x) {
            if (row[x])
                used |= QRect(x, y, 1, 1);
        }
    }
    if (!used.isEmpty())
        image = drawn.copy(used);
    corner = used.topLeft() - QPoint(reach, reach);
}
