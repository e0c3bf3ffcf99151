#pragma once

#include <memory>
#include <unordered_map>
#include <unordered_set>

#include <dxflib/dl_dxf.h>

#include "mapengine/dxf/export.h"
#include "mapengine/map/core/geo_layer.h"
#include "mapengine/map/core/r_tree.h"
#include "support/geometry/coord_sequence.h"

class DxfWriter;

/// Names along a line: one repetition, character by character.
struct DXF_LABEL
{
    struct Character
    {
        PointD point;     ///< where its text begins
        RectB box;        ///< the room it takes
        double angle = 0; ///< radians
    };
    std::vector<Character> characters; ///< in the line's direction
    bool reversed = false;             ///< the text reads against it
};

/// Writes a map as a drawing for CAD programs (DXF, release 2000), in map coordinates. By itself it writes an
/// empty one: exporters derive from it and add layers, styles, blocks and shapes when they are asked to.
class DXF_EXPORT CDxfBuilder
{
public:
    CDxfBuilder();
    virtual ~CDxfBuilder();

    /// What lies outside is cut off; the drawing opens there.
    void SetBound(const RectB& newBound) { bound = newBound; }
    /// How many layers WriteLayerDef will add.
    void SetLayerCount(int count) { layerCount = count; }
    /// Denominator of the scale on paper, by which names get their size.
    void SetMapScale(double scale) { mapScale = scale; }

    /// False, and the old file stays, when it cannot be written; error then says why. Names of files written
    /// before by the same builder keep their room.
    bool WriteDxf(const QString& path, QString* error = nullptr);

protected:
    // Called while the file is written, in this order.
    virtual void WriteLayerDef() {}
    virtual void WriteStyleDef() {}
    virtual void WriteBlockDef() {}
    virtual void WriteBlockData() {}
    virtual void WriteData() {}

    // Layers. Their names are made plain and unique for the drawing.
    void WriteLayer(const CGeoLayer& layer);
    void WriteLabelLayer(const CGeoLayer& layer);
    std::string LayerName(const CGeoLayer& layer);
    std::string LabelLayerName(const CGeoLayer& layer);

    /// A feature of a layer, in the coordinates of its dataset.
    void WriteFeature(const CFeature& feature, const CGeoLayer& layer);
    /// A feature in map coordinates.
    void WriteFeature(const CFeature& feature, const DL_Attributes& attributes, const SYMBOL_STYLE& style);
    /// The names of a feature of a layer, written to a layer of the drawing.
    void WriteLabel(const CFeature& feature, const CGeoLayer& layer, const std::string& layerName);
    void WriteLabel(const CFeature& feature, const LABEL_INFO& style, const DL_Attributes& attributes);
    /// The bound as a rectangle. Lines written later have no width.
    void WriteMargin(const std::string& layerName);
    /// One polyline; flag 1 closes it.
    void WriteRings(const CCoordSequence& points, const DL_Attributes& attributes, int flags);
    void WriteRings(const PointD* points, int count, const DL_Attributes& attributes, int flags);
    /// A vertex of a polyline whose width changes.
    void writeVertexEx(const DL_VertexData& vertex, double startWidth, double endWidth);
    /// For WriteStyleDef: the angle leans the letters, in degrees.
    void AddFontStyle(const std::string& name, const std::string& fontFile, double angle);

    // Takes up the colour, line type and width for what is written next.
    void UpdateLineStyle(const SYMBOL_STYLE& style);
    void UpdateLabelStyle(const LABEL_INFO& style);
    /// The nearest colour of the fixed palette. Black is white there, which shows on any ground.
    static int GetACADColor(uint32_t argb);
    /// Null for a line that the drawing has no type for.
    static const char* GetSysLTName(unsigned lineStyle);
    /// Text in the drawing's code page, in which nothing is a command; letters that it lacks are spelled by
    /// number.
    static std::string ToDxfText(const QString& text);

    /// Finds room around an anchor, the box's lower left corner. False when a name has to be left out.
    bool FitLablePos(RectB& box, const LABEL_INFO& style) const;
    bool IsLabelOverlap(const RectB& box, const LABEL_INFO& style) const;
    /// Lays a text out along a line. False when it doesn't fit.
    bool GetLineStringAlineSep(const LABEL_INFO& style, const QString& text, const CCoordSequence& line,
                               std::vector<DXF_LABEL>& labels) const;

    RectB bound;
    double insertScale[3] = {1, 1, 1}; ///< of the blocks that stand for points
    double textHeight = 3;             ///< millimetres on paper
    double labelOffset = 0;            ///< map units; for names along lines, millimetres on paper
    double characterSpacing = 1;       ///< millimetres on paper
    double lineWidth = 1;              ///< map units
    int colorIndex = 0;
    std::string lineTypeName;   ///< empty: CONTINUOUS
    std::string pointBlockName; ///< empty: points are points
    std::string textStyleName;  ///< empty: Standard

    // What blocks and other shapes of an exporter's own are written with, while a file is written.
    DL_Dxf& GetDxf() { return *dxf; }
    DL_WriterA& GetWriter();

private:
    void writeTables();
    void writeVPortEx();
    void writeBlocks();
    void writeArea(const CCoordSequence& ring, const DL_Attributes& attributes, int wholeFlags);
    void writeText(const PointD& point, const QString& text, const DL_Attributes& attributes,
                   double angle = 0);
    void writeLineLabel(const CCoordSequence& line, const QString& text, const LABEL_INFO& style,
                        const DL_Attributes& attributes);
    std::string uniqueName(const CGeoLayer& layer, const QString& ending);
    const std::string& lineType() const;
    double paper(double millimetres) const { return millimetres * mapScale / 1000; }
    void place(const RectB& box) { placedLabels.RTreeInsertRect(box, 0); }

    std::unique_ptr<DL_Dxf> dxf;
    std::unique_ptr<DxfWriter> writer;
    int layerCount = 0;
    double mapScale = 1000;
    CRTree placedLabels;
    std::unordered_map<QString, std::string> layerNames; ///< by the layer's number and ending
    std::unordered_set<QString> takenNames;              ///< in small letters
};
