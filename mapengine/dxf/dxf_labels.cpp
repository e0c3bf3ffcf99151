// Names in a drawing: each keeps clear of those written before.

#include <cmath>
#include <numbers>

#include <QStringList>

#include "mapengine/dxf/dxf_builder.h"
#include "mapengine/dxf/dxf_writer.h"
#include "mapengine/map/core/geo_collection.h"
#include "mapengine/map/core/geo_polygon.h"
#include "mapengine/map/core/geo_polyline.h"

using std::numbers::pi;

void CDxfBuilder::writeText(const PointD& point, const QString& text, const DL_Attributes& attributes,
                            double angle)
{
    dxf->writeText(*writer,
                   DL_TextData(point.x, point.y, 0, 0, 0, 0, paper(textHeight), 1, 0, 0, 0, ToDxfText(text),
                               textStyleName.empty() ? "Standard" : textStyleName, angle),
                   attributes);
}

void CDxfBuilder::WriteLabel(const CFeature& feature, const LABEL_INFO& style,
                             const DL_Attributes& attributes)
{
    if (const auto* collection = dynamic_cast<const CGeoCollection*>(&feature)) {
        for (int i = 0; i < collection->GetFeatureCount(); ++i)
            WriteLabel(*collection->GetSubFeature(i), style, attributes);
        return;
    }
    const QString &first = feature.GetLabel(), &second = feature.GetLabel2();
    if (first.isEmpty())
        return;
    if (const auto* line = dynamic_cast<const CGeoPolyLine*>(&feature)) {
        writeLineLabel(line->GetCoordPairs(), first, style, attributes);
        return;
    }
    const auto* area = dynamic_cast<const CGeoPolygon*>(&feature);
    const PointD anchor = area ? area->CalLabelPos() : feature.labelPos;
    // Names beyond the bound would find no room there, and stay where they are.
    if (anchor.IsNull() || (bound.valid && !bound.ptInRect(anchor)))
        return;
    const double height = paper(textHeight);
    const double width = height * double(std::max(first.size(), second.size()));
    RectB box(anchor.x, anchor.y, anchor.x + width, anchor.y + height * (second.isEmpty() ? 1 : 2.1));
    if (!FitLablePos(box, style))
        return;
    if (second.isEmpty()) {
        writeText({box.minX, box.minY}, first, attributes);
    } else {
        writeText({box.minX, box.minY + 1.1 * height}, first, attributes);
        const double middle = box.minY + 1.05 * height;
        DL_Attributes thin = attributes;
        thin.setWidth(0);
        dxf->writeLine(*writer, DL_LineData(box.minX, middle, 0, box.maxX, middle, 0), thin);
        writeText({box.minX, box.minY}, second, attributes);
    }
    place(box);
}

bool CDxfBuilder::FitLablePos(RectB& box, const LABEL_INFO& style) const
{
    const double width = box.Width(), height = box.Height(), gap = labelOffset;
    const PointD shifts[] = {{-width / 2, -height / 2},
                             {-width - gap, -height / 2},
                             {gap, -height / 2},
                             {-width / 2, gap},
                             {-width / 2, -height - gap},
                             {-width - gap, gap},
                             {gap, gap},
                             {-width - gap, -height - gap},
                             {gap, -height - gap}};
    static const std::vector<int> orders[] = {{0},
                                              {1, 5, 7, 2, 6, 8, 3, 4},
                                              {2, 6, 8, 1, 5, 7, 3, 4},
                                              {3, 6, 5, 4, 8, 7, 2, 1},
                                              {4, 8, 7, 3, 6, 5, 2, 1},
                                              {5, 1, 7, 3, 6, 2, 4, 8},
                                              {6, 2, 8, 3, 5, 1, 4, 7},
                                              {7, 1, 5, 4, 8, 2, 3, 6},
                                              {8, 2, 6, 4, 7, 1, 3, 5}};
    if (style.LabelPos >= std::size(orders))
        return true;
    for (int position : orders[style.LabelPos]) {
        RectB shifted = box;
        shifted.Offset(shifts[position].x, shifts[position].y);
        if (!IsLabelOverlap(shifted, style)) {
            box = shifted;
            return true;
        }
        if (!style.LabelAutoAdjust)
            return false;
    }
    return true;
}

bool CDxfBuilder::IsLabelOverlap(const RectB& box, const LABEL_INFO& style) const
{
    return (bound.valid && !bound.ContainRect(box)) ||
           (!style.LabelOverlap && !placedLabels.Query(box).empty());
}

void CDxfBuilder::writeLineLabel(const CCoordSequence& line, const QString& text, const LABEL_INFO& style,
                                 const DL_Attributes& attributes)
{
    std::vector<DXF_LABEL> labels;
    if (!GetLineStringAlineSep(style, text, line, labels))
        return;
    QStringList letters;
    for (const char32_t letter : text.toUcs4())
        letters << QString::fromUcs4(&letter, 1);
    for (const DXF_LABEL& label : labels) {
        if (std::any_of(label.characters.begin(), label.characters.end(),
                        [&](const DXF_LABEL::Character& room) { return IsLabelOverlap(room.box, style); }))
            continue;
        for (size_t i = 0; i < label.characters.size(); ++i) {
            const DXF_LABEL::Character& room = label.characters[i];
            const qsizetype letter = label.reversed ? letters.size() - 1 - qsizetype(i) : qsizetype(i);
            writeText(room.point, letters[letter], attributes, room.angle);
        }
        for (const DXF_LABEL::Character& room : label.characters)
            place(room.box);
    }
}

bool CDxfBuilder::GetLineStringAlineSep(const LABEL_INFO& style, const QString& text,
                                        const CCoordSequence& line, std::vector<DXF_LABEL>& labels) const
{
    const size_t count = size_t(text.toUcs4().size());
    const double height = paper(textHeight), advance = height + paper(characterSpacing);
    const double labelLength = double(count) * advance;
    double length = 0;
    for (int i = 1; i < line.getSize(); ++i)
        length += line.getAt(i).Distance(line.getAt(i - 1));
    // A line with a place that the map cannot show has no length.
    if (count == 0 || count > 64 || !(length >= labelLength) || !std::isfinite(length))
        return false;

    const double interval = std::max(paper(200), labelLength);
    const int fitting = int(std::min(length / interval, 1e6)), repetitions = std::max(fitting, 1);
    double next = ((fitting ? interval : length) - labelLength) / 2; // where the next character stands
    double passed = 0;
    int firstSegment = 1;
    DXF_LABEL label;
    for (int i = 1; i < line.getSize() && int(labels.size()) < repetitions; ++i) {
        const PointD start = line.getAt(i - 1), step = line.getAt(i) - start;
        const double segment = std::hypot(step.x, step.y);
        for (; segment > 0 && next <= passed + segment && int(labels.size()) < repetitions;) {
            if (label.characters.empty())
                firstSegment = i;
            const double part = (next - passed) / segment, aside = paper(labelOffset) / 2 / segment;
            const PointD onLine(start.x + part * step.x, start.y + part * step.y);
            const PointD centre(onLine.x - aside * step.y, onLine.y + aside * step.x);
            const double half = height / 2;
            label.characters.push_back({centre,
                                        {centre.x - half, centre.y - half, centre.x + half, centre.y + half},
                                        style.FontNorth ? 0 : std::atan2(step.y, step.x)});
            next += advance;
            if (label.characters.size() < count)
                continue;

            RectB extent(onLine, onLine);
            for (int point = firstSegment - 1; point < i; ++point)
                extent.UionPoint(line.getAt(point));
            const bool horizontal = extent.Width() > extent.Height();
            const PointD& first = line.getAt(firstSegment - 1);
            label.reversed = horizontal ? onLine.x < first.x : onLine.y > first.y;
            for (DXF_LABEL::Character& character : label.characters) {
                double& angle = character.angle;
                if (!style.FontNorth) {
                    angle += (angle < 0 ? 2 * pi : 0) + (horizontal ? 0 : pi / 2) - (label.reversed ? pi : 0);
                    if (angle > 2 * pi)
                        angle -= 2 * pi;
                }
                const double sine = std::sin(angle), cosine = std::cos(angle);
                character.point = {character.point.x - half * cosine + half * sine,
                                   character.point.y - half * sine - half * cosine};
            }
            labels.push_back(std::exchange(label, {}));
            next += interval - labelLength - advance;
        }
        passed += segment;
    }
    return true;
}
