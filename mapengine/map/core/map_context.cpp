/*
 * Sets up what all maps share, the log folder first, and releases the styles again.
 */
#include "mapengine/map/core/map_context.h"

#include "mapengine/map/core/log_center.h"
#include "mapengine/render/geo_render.h"
#include "mapengine/render/render_manager.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;

static bool ready = false;

void InitMapContext()
{
    // The flag is a plain bool, hence one thread only. ReleaseMapCountext resets it, so that a
    // later call prepares everything anew.
    if (std::exchange(ready, true))
        return;
    CLogCenter::GetInstance().SetLogPath(Folders::logs());
    CGeoRender::InitRenderContext();
    CRenderManager::GetRenderManager().InitRoot(Folders::data() + u"/sysdata/symbol"_s);
}

void ReleaseMapCountext()
{
    CRenderManager::DeleteObject();
    ready = false;
}
