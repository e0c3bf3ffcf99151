#include "mapengine/dxf/dxf_builder.h"

#include <array>

#include <QRegularExpression>

#include "mapengine/dxf/dxf_writer.h"
#include "mapengine/map/core/clip.h"
#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_point.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"
#include "support/base/files.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
const char continuous[] = "CONTINUOUS", byLayer[] = "BYLAYER";
const int colorByLayer = 256;

struct LineType
{
    const char* name;
    std::vector<double> dashes; ///< millimetres: drawn, left out (negative), dots (0)
};

const std::vector<LineType>& lineTypes()
{
    static const std::vector<LineType> types = [] {
        std::vector<LineType> all = {{"BYBLOCK", {}},
                                     {byLayer, {}},
                                     {continuous, {}},
                                     {"ACAD_ISO02W100", {12, -3}},
                                     {"ACAD_ISO03W100", {12, -18}},
                                     {"ACAD_ISO04W100", {24, -3, 0.5, -3}},
                                     {"ACAD_ISO05W100", {24, -3, 0.5, -3, 0.5, -3}}};
        struct Family
        {
            const char *name, *half, *twice;
            std::vector<double> dashes;
        };
        const Family families[] = {
            {"BORDER", "BORDER2", "BORDERX2", {12.7, -6.35, 12.7, -6.35, 0, -6.35}},
            {"CENTER", "CENTER2", "CENTERX2", {31.75, -6.35, 6.35, -6.35}},
            {"DASHDOT", "DASHDOT2", "DASHDOTX2", {12.7, -6.35, 0, -6.35}},
            {"DASHED", "DASHED2", "DASHEDX2", {12.7, -6.35}},
            {"DIVIDE", "DIVIDE2", "DIVIDEX2", {12.7, -6.35, 0, -6.35, 0, -6.35}},
            {"DOT", "DOT2", "DOTX2", {0, -6.35}},
        };
        for (const Family& family : families) {
            for (const auto& [name, factor] :
                 {std::pair(family.name, 1.0), {family.half, 0.5}, {family.twice, 2.0}}) {
                all.push_back({name, family.dashes});
                for (double& dash : all.back().dashes)
                    dash *= factor;
            }
        }
        return all;
    }();
    return types;
}

struct Rgb
{
    int red, green, blue;
};

/// The palette that all CAD programs share.
std::array<Rgb, 256> makePalette()
{
    std::array<Rgb, 256> palette{{{0, 0, 0},
                                  {255, 0, 0},
                                  {255, 255, 0},
                                  {0, 255, 0},
                                  {0, 255, 255},
                                  {0, 0, 255},
                                  {255, 0, 255},
                                  {255, 255, 255},
                                  {65, 65, 65},
                                  {128, 128, 128}}};
    // 24 hues, each in five shades, pure and pale.
    const int quarters[] = {0, 63, 127, 191, 255}, shades[] = {255, 189, 129, 104, 79};
    for (size_t i = 10; i < 250; ++i) {
        const int hue = int(i) / 10 - 1, rise = quarters[hue % 4], fall = quarters[4 - hue % 4];
        const Rgb pure = std::array<Rgb, 6>{{{255, rise, 0},
                                             {fall, 255, 0},
                                             {0, 255, rise},
                                             {0, fall, 255},
                                             {rise, 0, 255},
                                             {255, 0, fall}}}[size_t(hue / 4)];
        const int shade = shades[i % 10 / 2], ground = i % 2 ? (shade * 2 + 1) / 3 : 0;
        const auto mix = [&](int part) { return ground + (shade - ground) * part / 255; };
        palette[i] = {mix(pure.red), mix(pure.green), mix(pure.blue)};
    }
    const int greys[] = {51, 80, 105, 130, 190, 255};
    for (size_t i = 0; i < 6; ++i)
        palette[250 + i] = {greys[i], greys[i], greys[i]};
    return palette;
}

std::vector<QPointF> toQt(const CCoordSequence& points)
{
    std::vector<QPointF> result;
    result.reserve(size_t(points.getSize()));
    for (const PointD& point : points)
        result.emplace_back(point.x, point.y);
    return result;
}

/// What the map cannot show has no place in the drawing either.
CCoordSequence shown(const CCoordSequence& points)
{
    if (std::none_of(points.begin(), points.end(), [](const PointD& point) { return point.IsNull(); }))
        return points;
    std::vector<PointD> rest;
    std::copy_if(points.begin(), points.end(), std::back_inserter(rest),
                 [](const PointD& point) { return !point.IsNull(); });
    return CCoordSequence(std::move(rest));
}

/// A feature of a layer with map coordinates: itself, or a copy.
class OnMap
{
public:
    OnMap(const CFeature& feature, const CGeoLayer& layer) : feature(&feature)
    {
        if (!layer.GetSpatialRef())
            return;
        copy = feature.Clone();
        copy->ConvertPoints([&layer](const PointD& point) { return layer.Ds2PJ(point); });
        this->feature = copy.get();
    }
    const CFeature& operator*() const { return *feature; }

private:
    const CFeature* feature;
    std::unique_ptr<CFeature> copy;
};
} // namespace

CDxfBuilder::CDxfBuilder() : dxf(std::make_unique<DL_Dxf>()) {}
CDxfBuilder::~CDxfBuilder() = default;

DL_WriterA& CDxfBuilder::GetWriter()
{
    return *writer;
}

bool CDxfBuilder::WriteDxf(const QString& path, QString* error)
{
    layerNames.clear();
    takenNames = {QStringLiteral("0")};
    writer = std::make_unique<DxfWriter>();

    dxf->writeHeader(*writer);
    writer->dxfString(9, "$DWGCODEPAGE");
    writer->dxfString(3, "ANSI_936");
    writer->dxfString(9, "$INSUNITS");
    writer->dxfInt(70, 4);
    writer->dxfString(9, "$DIMEXE");
    writer->dxfReal(40, 1.25);
    writer->dxfString(9, "$TEXTSTYLE");
    writer->dxfString(7, "Standard");
    writer->dxfString(9, "$LIMMIN");
    writer->dxfReal(10, 0);
    writer->dxfReal(20, 0);
    writer->sectionEnd();

    writeTables();
    writeBlocks();

    writer->sectionEntities();
    WriteData();
    writer->sectionEnd();

    dxf->writeObjects(*writer);
    writer->sectionEnd();
    writer->dxfEOF();
    const QByteArray content = writer->finish();
    writer.reset();
    return writeFile(path, content, error);
}

void CDxfBuilder::writeTables()
{
    writer->sectionTables();
    if (bound.valid && !bound.IsEmpty())
        writeVPortEx();
    else
        dxf->writeVPort(*writer);

    writer->tableLinetypes(int(lineTypes().size()));
    for (const auto& [name, dashes] : lineTypes()) {
        double length = 0;
        for (double dash : dashes)
            length += std::abs(dash);
        std::vector<double> pattern = dashes;
        dxf->writeLinetype(*writer,
                           DL_LinetypeData(name, "", 0, int(pattern.size()), length, pattern.data()));
    }
    writer->tableEnd();

    writer->tableLayers(layerCount + 1);
    dxf->writeLayer(*writer, DL_LayerData("0", 0), DL_Attributes("", 7, 100, continuous, 1));
    WriteLayerDef();
    writer->tableEnd();

    writer->tableStyle(1);
    // The primary font is one that has Chinese letters.
    dxf->writeStyle(*writer, DL_StyleData("Standard", 0, 0, 1, 0, 0, 2.5, "SimSun", ""));
    WriteStyleDef();
    writer->tableEnd();

    dxf->writeView(*writer);
    dxf->writeUcs(*writer);
    writer->tableAppid(1);
    writer->tableAppidEntry(0x12);
    writer->dxfString(2, "ACAD");
    writer->dxfInt(70, 0);
    writer->tableEnd();
    dxf->writeDimStyle(*writer, 1, 1, 1, 1, 1);

    dxf->writeBlockRecord(*writer);
    WriteBlockDef();
    writer->tableEnd();
    writer->sectionEnd();
}

void CDxfBuilder::writeVPortEx()
{
    writer->table("VPORT", 1, 8);
    writer->dxfString(0, "VPORT");
    writer->handle();
    writer->dxfString(100, "AcDbSymbolTableRecord");
    writer->dxfString(100, "AcDbViewportTableRecord");
    writer->dxfString(2, "*Active");
    writer->dxfInt(70, 0);
    const PointD centre = bound.GetCenterPoint();
    const auto reals = [this](std::initializer_list<std::pair<int, double>> groups) {
        for (const auto& [group, value] : groups)
            writer->dxfReal(group, value);
    };
    const auto ints = [this](std::initializer_list<std::pair<int, int>> groups) {
        for (const auto& [group, value] : groups)
            writer->dxfInt(group, value);
    };
    reals({{10, 0},
           {20, 0},
           {11, 1},
           {21, 1},
           {12, centre.x},
           {22, centre.y},
           {13, 0},
           {23, 0},
           {14, 10},
           {24, 10},
           {15, 10},
           {25, 10},
           {16, 0},
           {26, 0},
           {36, 1},
           {17, 0},
           {27, 0},
           {37, 0},
           {40, bound.Height()},
           {41, bound.Width() / bound.Height()},
           {42, 50},
           {43, 0},
           {44, 0},
           {50, 0},
           {51, 0}});
    ints({{71, 0}, {72, 100}, {73, 1}, {74, 3}, {75, 0}, {76, 0}, {77, 0}, {78, 0}, {281, 0}, {65, 1}});
    reals({{110, 0}, {120, 0}, {130, 0}, {111, 1}, {121, 0}, {131, 0}, {112, 0}, {122, 1}, {132, 0}});
    ints({{79, 0}});
    reals({{146, 0}});
    writer->tableEnd();
}

void CDxfBuilder::writeBlocks()
{
    writer->sectionBlocks();
    for (const char* name : {"*Model_Space", "*Paper_Space", "*Paper_Space0"}) {
        dxf->writeBlock(*writer, DL_BlockData(name, 0, 0, 0, 0));
        dxf->writeEndBlock(*writer, name);
    }
    WriteBlockData();
    writer->sectionEnd();
}

std::string CDxfBuilder::uniqueName(const CGeoLayer& layer, const QString& ending)
{
    std::string& name = layerNames[QString::number(quintptr(&layer)) + ending];
    if (!name.empty())
        return name;
    // Readers refuse names with these letters, and with those that have to be spelled by number.
    QString plain = fromGbk(toGbk(layer.GetLayerName().left(200)));
    for (QChar& letter : plain) {
        if (letter < u' ' || QStringView(u"<>/\\\":;?*|,=`").contains(letter))
            letter = u'_';
    }
    plain.replace(u"%%"_s, u"%_"_s); // a command, see withoutCommands
    plain = plain.trimmed() + ending;
    if (plain.isEmpty())
        plain = u'_';
    QString unique = plain;
    for (int number = 2; !takenNames.insert(unique.toCaseFolded()).second; ++number)
        unique = plain + u'_' + QString::number(number);
    return name = ToDxfText(unique);
}

std::string CDxfBuilder::LayerName(const CGeoLayer& layer)
{
    return uniqueName(layer, {});
}

std::string CDxfBuilder::LabelLayerName(const CGeoLayer& layer)
{
    return uniqueName(layer, QStringLiteral("_注记"));
}

const std::string& CDxfBuilder::lineType() const
{
    static const std::string plain = continuous;
    return lineTypeName.empty() ? plain : lineTypeName;
}

void CDxfBuilder::WriteLayer(const CGeoLayer& layer)
{
    dxf->writeLayer(*writer, DL_LayerData(LayerName(layer), 0),
                    DL_Attributes("", colorIndex, 100, lineType(), 1));
}

void CDxfBuilder::WriteLabelLayer(const CGeoLayer& layer)
{
    dxf->writeLayer(*writer, DL_LayerData(LabelLayerName(layer), 0),
                    DL_Attributes("", colorIndex, 100, continuous, 1));
}

void CDxfBuilder::AddFontStyle(const std::string& name, const std::string& fontFile, double angle)
{
    writer->dxfString(0, "STYLE");
    writer->handle();
    writer->dxfString(100, "AcDbSymbolTableRecord");
    writer->dxfString(100, "AcDbTextStyleTableRecord");
    writer->dxfString(2, name);
    writer->dxfInt(70, 0);
    writer->dxfReal(40, 0);
    writer->dxfReal(41, 1);
    writer->dxfReal(50, angle);
    writer->dxfInt(71, 0);
    writer->dxfReal(42, 0.2);
    writer->dxfString(3, fontFile);
    writer->dxfString(4, fontFile);
}

const char* CDxfBuilder::GetSysLTName(unsigned lineStyle)
{
    static const char* const names[] = {nullptr, continuous, "DASHED", "DOT", "DASHDOT", "DIVIDE"};
    return lineStyle < std::size(names) ? names[lineStyle] : nullptr;
}

void CDxfBuilder::UpdateLineStyle(const SYMBOL_STYLE& style)
{
    colorIndex = GetACADColor(style.FrontColor);
    const char* name = GetSysLTName(unsigned(style.LineStyle));
    lineTypeName = name ? name : "";
    lineWidth = double(style.LineWidth);
}

void CDxfBuilder::UpdateLabelStyle(const LABEL_INFO& style)
{
    colorIndex = GetACADColor(style.FontFrontColor);
    textStyleName.clear();
}

int CDxfBuilder::GetACADColor(uint32_t argb)
{
    static const std::array<Rgb, 256> palette = makePalette();
    Rgb wanted{int(argb >> 16 & 0xff), int(argb >> 8 & 0xff), int(argb & 0xff)};
    if ((argb & 0xffffff) == 0)
        wanted = {255, 255, 255};
    const auto distance = [&wanted](const Rgb& color) {
        const int red = color.red - wanted.red, green = color.green - wanted.green,
                  blue = color.blue - wanted.blue;
        return red * red + green * green + blue * blue;
    };
    return int(std::min_element(palette.begin(), palette.end(),
                                [&](const Rgb& a, const Rgb& b) { return distance(a) < distance(b); }) -
               palette.begin());
}

/// Readers take "%%d" for a degree sign, and "^J" for the end of a line.
static QString withoutCommands(QString text)
{
    static const QRegularExpression second(u"(?<=%)%"_s);
    return text.replace(u'^', u"^ "_s).replace(second, u"\\U+0025"_s);
}

std::string CDxfBuilder::ToDxfText(const QString& text)
{
    const QString plain = withoutCommands(text);
    const QByteArray whole = toGbk(plain);
    if (fromGbk(whole) == plain)
        return whole.toStdString();
    std::string result;
    for (const QChar letter : plain) {
        const QByteArray bytes = toGbk(letter);
        if (fromGbk(bytes) == letter)
            result += bytes.toStdString();
        else
            result += "\\U+" +
                      QByteArray::number(letter.unicode(), 16).toUpper().rightJustified(4, '0').toStdString();
    }
    return result;
}

void CDxfBuilder::WriteFeature(const CFeature& feature, const CGeoLayer& layer)
{
    const std::string name = LayerName(layer);
    const OnMap onMap(feature, layer);
    if (layer.symbolByLayer)
        WriteFeature(*onMap, DL_Attributes(name, colorByLayer, -1, byLayer, 1), layer.layerStyle);
    else
        WriteFeature(*onMap, DL_Attributes(name, colorIndex, -1, lineType(), 1), feature.symbolStyle);
}

void CDxfBuilder::WriteFeature(const CFeature& feature, const DL_Attributes& attributes,
                               const SYMBOL_STYLE& style)
{
    if (const auto* point = dynamic_cast<const CGeoPoint*>(&feature)) {
        const PointD at = point->GetPosition();
        if (style.PointStyle == -1 || at.IsNull() || (bound.valid && !bound.ptInRect(at)))
            return;
        const double angle = double(style.PointDir > 0 ? 360 - style.PointDir : -style.PointDir);
        if (pointBlockName.empty())
            dxf->writePoint(*writer, DL_PointData(at.x, at.y, 0), attributes);
        else
            dxf->writeInsert(*writer,
                             DL_InsertData(pointBlockName, at.x, at.y, 0, insertScale[0], insertScale[1],
                                           insertScale[2], angle, 1, 1, 1, 1),
                             attributes);
    } else if (const auto* line = dynamic_cast<const CGeoPolyLine*>(&feature)) {
        if (style.LineStyle == -1)
            return;
        const CCoordSequence points = shown(line->GetCoordPairs());
        if (!bound.valid || bound.ContainRect(points.getEnvelope())) {
            WriteRings(points, attributes, 0);
            return;
        }
        const QRectF box(bound.minX, bound.minY, bound.Width(), bound.Height());
        for (const LinePiece& piece : ClipLineToBox(toQt(points), box)) {
            CCoordSequence inside;
            for (const QPointF& point : piece.points)
                inside.insert(point.x(), point.y());
            WriteRings(inside, attributes, 0);
        }
    } else if (const auto* area = dynamic_cast<const CGeoPolygon*>(&feature)) {
        writeArea(shown(area->GetExteriorRing()), attributes, 0);
        for (const CCoordSequence& hole : area->GetInteriorRings())
            writeArea(shown(hole), attributes, 1);
    } else if (const auto* collection = dynamic_cast<const CGeoCollection*>(&feature)) {
        for (int i = 0; i < collection->GetFeatureCount(); ++i)
            WriteFeature(*collection->GetSubFeature(i), attributes, style);
    }
}

void CDxfBuilder::writeArea(const CCoordSequence& ring, const DL_Attributes& attributes, int wholeFlags)
{
    if (!bound.valid || bound.ContainRect(ring.getEnvelope())) {
        WriteRings(ring, attributes, wholeFlags);
        return;
    }
    if (!bound.Intersect(ring.getEnvelope()))
        return;
    QString error;
    const std::unique_ptr<CFeature> inside =
        CGeoPolygon(ring).IntersectWith(CGeoPolygon::CreateRectangle(bound), &error);
    if (!error.isEmpty()) { // it crosses itself: cut without regard to that
        const QRectF box(bound.minX, bound.minY, bound.Width(), bound.Height());
        CCoordSequence cut;
        for (const QPointF& point : ClipRingToBox(toQt(ring), box))
            cut.insert(point.x(), point.y());
        WriteRings(cut, attributes, 1);
    }
    const auto writeRings = [&](const CFeature* part) {
        if (const auto* polygon = dynamic_cast<const CGeoPolygon*>(part)) {
            WriteRings(polygon->GetExteriorRing(), attributes, 1);
            for (const CCoordSequence& hole : polygon->GetInteriorRings())
                WriteRings(hole, attributes, 1);
        }
    };
    writeRings(inside.get());
    if (const auto* parts = dynamic_cast<const CGeoCollection*>(inside.get())) {
        for (int i = 0; i < parts->GetFeatureCount(); ++i)
            writeRings(parts->GetSubFeature(i));
    }
}

void CDxfBuilder::WriteRings(const CCoordSequence& points, const DL_Attributes& attributes, int flags)
{
    WriteRings(points.toArray(), points.getSize(), attributes, flags);
}

void CDxfBuilder::WriteRings(const PointD* points, int count, const DL_Attributes& attributes, int flags)
{
    if (count == 0)
        return;
    dxf->writePolyline(*writer, DL_PolylineData(count, 0, 0, flags), attributes);
    if (lineWidth != 0)
        writer->dxfReal(43, lineWidth);
    for (const PointD* point = points; point != points + count; ++point)
        dxf->writeVertex(*writer, DL_VertexData(point->x, point->y, 0, 0));
}

void CDxfBuilder::writeVertexEx(const DL_VertexData& vertex, double startWidth, double endWidth)
{
    writer->dxfReal(10, vertex.x);
    writer->dxfReal(20, vertex.y);
    writer->dxfReal(30, vertex.z);
    writer->dxfReal(40, startWidth);
    writer->dxfReal(41, endWidth);
    if (std::abs(vertex.bulge) > 1e-10)
        writer->dxfReal(42, vertex.bulge);
}

void CDxfBuilder::WriteMargin(const std::string& layerName)
{
    if (!bound.valid)
        return;
    lineWidth = 0;
    WriteRings(CGeoPolyLine::CreateRectangle(bound).GetCoordPairs(),
               DL_Attributes(layerName, colorByLayer, -1, byLayer, 1), 0);
}

void CDxfBuilder::WriteLabel(const CFeature& feature, const CGeoLayer& layer, const std::string& layerName)
{
    if (feature.GetLabel().isEmpty())
        return;
    const OnMap onMap(feature, layer);
    if (layer.labelByLayer)
        WriteLabel(*onMap, layer.labelInfo, DL_Attributes(layerName, colorByLayer, -1, byLayer, 1));
    else
        WriteLabel(*onMap, feature.labelInfo, DL_Attributes(layerName, colorIndex, -1, continuous, 1));
}
