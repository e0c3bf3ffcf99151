#pragma once

#include <map>

#include "mapengine/map/themes/theme_layer.h"

/// Arrows along lines: one-way streets, rivers. The attribute says which way. They are filled in the layer's
/// own style and give way to names.
class MAP_EXPORT CGeoFlowLayer : public CGeoThemeLayer
{
public:
    /// The numbers are those of stored workspaces; every other one counts as Backward.
    enum class Direction
    {
        Both = 0,
        Forward = 1, ///< as the line was drawn
        Backward = 2
    };

    CGeoFlowLayer(CGeoMap& map, const QString& name) : CGeoThemeLayer(map, name, ThemeType::FlowMap) {}

    void SetColorFeild(const QString& newField) override;

    // In pixels at 96 DPI. What is not above 0 counts as the default.
    static constexpr float usualWid = 10, usualHeight = 3, usualInterval = 256;
    float arrowWid = usualWid;                  ///< along the line
    float arrowHeight = usualHeight;            ///< half the thickness, across the line
    float interval = usualInterval;             ///< from arrow to arrow
    Direction allOtherDir = Direction::Forward; ///< of values that have no direction of their own

    /// By value, ascending.
    const std::map<QString, Direction>& GetFlowData() const { return directions; }
    /// A value that is already there keeps its direction.
    void AddVal(const QString& value, Direction direction) { directions.emplace(value, direction); }
    void RemoveVal(const QString& value) { directions.erase(value); }
    void RemoveAllVal() { directions.clear(); }
    Direction GetFlowDir(const QString& value) const;

    using CGeoLayer::Draw;
    std::unique_ptr<ILayerPass> Draw(const RectB& view) override;

private:
    std::map<QString, Direction> directions;
};
