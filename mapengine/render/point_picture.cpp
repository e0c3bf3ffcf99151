/*
 * Draws a point symbol in the middle of a temporary picture and keeps only the part that was
 * painted.
 */
#include "mapengine/render/point_picture.h"

#include "mapengine/render/geo_render.h"
#include "mapengine/render/image.h"

PointPicture::PointPicture(uint32_t pointType)
{
    const int reach = CRenderManager::m_RenderContex.dpiX / 2; // symbols are an inch wide at most
    CGeoRender render;
    if (!render.CreateRender(2 * reach, 2 * reach))
        return;
    render.SetPointType(pointType, 0);
    render.DrawPoint({double(reach), double(reach)}, 0, AlignCenter);

    const QImage drawn = render.GetRender()->GetImage();
    const QRect used = DrawnPart(drawn);
    if (!used.isEmpty())
        image = drawn.copy(used);
    // With a reach of 48, a used part starting at (40, 42) gives (-8, -6).
    corner = used.topLeft() - QPoint(reach, reach);
}
