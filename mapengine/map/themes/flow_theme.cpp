#include "mapengine/map/themes/flow_theme.h"

void CGeoFlowLayer::SetColorFeild(const QString& newField)
{
    RemoveAllVal();
    CGeoThemeLayer::SetColorFeild(newField);
}

CGeoFlowLayer::Direction CGeoFlowLayer::GetFlowDir(const QString& value) const
{
    const auto found = directions.find(value);
    return found == directions.end() ? allOtherDir : found->second;
}
