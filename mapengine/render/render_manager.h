#pragma once

#include "mapengine/render/symbol_library.h"

/// The resolution of what is drawn, in dots per inch.
struct RenderContex
{
    int dpiX = 96;
    int dpiY = 96;

    double PixelsX(double millimetres) const { return millimetres * dpiX * 0.039370078740157; }
    double PixelsY(double millimetres) const { return millimetres * dpiY * 0.039370078740157; }
    /// Pixels for one at 96 DPI.
    double Zoom() const { return dpiX / 96.0; }
    int FontHeight(int points) const { return qRound(points * dpiX / 72.0); }
};

/// Every style that maps are drawn with: a few built-in ones (ids below 1000) and those of a symbol library
/// on disk. Used by one thread at a time.
class RENDER_EXPORT CRenderManager
{
public:
    static CRenderManager& GetRenderManager();
    /// Lets go of all styles; the next use begins anew.
    static void DeleteObject();

    static RenderContex m_RenderContex;
    /// Styles hold for every resolution, so that windows on different screens can take turns.
    static void SetDpi(int dpiX, int dpiY) { m_RenderContex = {dpiX, dpiY}; }

    /// Makes the built-in styles and reads the files of the symbol folder itself. Nothing is drawn before.
    void InitRoot(const QString& folder);
    /// Reads the library of that name, a folder in the symbol folder; its styles may lie in a sub-folder. An
    /// empty name reads only the files of the symbol folder itself. False when there is no such library: a
    /// name can't be a path.
    bool Load(const QString& name, const QString& sub = {});
    QString GetSymbolLibName() const { return loaded.name; }
    /// Changes with every load; styles kept from before are then to be chosen anew.
    static int GetVersion();

    /// The style of an id below 1000 is a built-in one; any other is looked for in the loaded library, first
    /// for the step of the map scale, then for smaller scales, then for any. Without one it is the built-in
    /// style 1; none for the id -1.
    std::shared_ptr<CGeoPointType> GetPointType(uint32_t id, int scale) const;
    std::shared_ptr<CGeoLineType> GetLineType(uint32_t id, int scale) const;
    std::shared_ptr<CGeoFillType> GetFillType(uint32_t id, int scale) const;
    std::shared_ptr<CLabelStyle> GetLabelStyle(uint32_t id, int scale) const;
    std::shared_ptr<const CColorBand> GetColorBand(uint32_t id, int scale) const;
    /// Null when there is none.
    std::shared_ptr<const CShape> GetShape(uint32_t id) const { return loaded.GetShape(id); }

    /// All styles, to choose from.
    const CSymbolLib& GetSystemLib() const { return system; }
    const CSymbolLib& GetSymbolLib() const { return loaded; }

    /// The steps of map scales, as denominators from 100,000,000 down to 1, with their names.
    static int GetScaleCount();
    static int GetScaleByIndex(int index);
    static QString GetScaleNameByIndex(int index);
    /// The nearest step not below the scale; -1 when there is none.
    static int GetIndexByScale(int scale);

private:
    CRenderManager() = default;

    template <typename Type>
    std::shared_ptr<Type> find(SymbolTable<Type> CSymbolLib::*table, uint32_t id, int scale) const;

    CSymbolLib system;
    CSymbolLib loaded;
    QString root;
};
