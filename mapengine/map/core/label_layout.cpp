/*
 * Places label texts as a box for a point, as straight pieces repeated along a line, or as single
 * characters spread over it. MeasuredLine turns a distance along the line into a point and a
 * direction, and its stations pick the distances worth laying out for the screen. LabelStations
 * and LayAlongLine share the spacing from repeated, while ScatterAlongLine works out its own.
 * Sizes in pixels come from CRenderManager::m_RenderContex, so a layout fits only the context that
 * was in force when it was made.
 */
#include "mapengine/map/core/label_layout.h"

#include <cmath>
#include <numbers>

#include "mapengine/map/core/clip.h"

namespace {

constexpr int longestName = 64; ///< characters along a line
constexpr double degrees = 180 / std::numbers::pi;

/// A line by the distance from its start.
class MeasuredLine
{
public:
    // Only a view of the points is kept, so they must outlive this object. Each point gets its
    // distance from the start: (0,0), (3,4), (3,10) give 0, 5, 11.
    explicit MeasuredLine(std::span<const QPointF> points) : points(points)
    {
        distances.reserve(points.size());
        distances.push_back(0);
        for (size_t i = 1; i < points.size(); ++i)
            distances.push_back(distances.back() + QLineF(points[i - 1], points[i]).length());
    }

    double length() const { return distances.back(); }

    QPointF point(double distance) const
    {
        const size_t i = segment(distance);
        // A distance beyond either end continues straight along the first or last segment.
        return points[i] + (distance - distances[i]) * direction(distance);
    }
    /// Of length 1; 0 on a line without length.
    QPointF direction(double distance) const
    {
        const size_t i = segment(distance);
        const double length = distances[i + 1] - distances[i];
        return length > 0 ? (points[i + 1] - points[i]) / length : QPointF();
    }

    /// Those of the distances first, first + step, ... that lie in a box.
    std::vector<double> stations(const QRectF& box, double first, double step, int count) const
    {
        std::vector<double> found;
        // The next number to be given out; it only rises, so a station on a corner shared by two
        // segments is not found twice.
        int next = 0;
        for (size_t i = 0; i + 1 < points.size(); ++i) {
            const auto inside = ClipSegmentToBox(points[i], points[i + 1], box);
            if (!inside)
                continue;
            const double length = distances[i + 1] - distances[i];
            // Turns a part of the segment, 0 to 1, into a station number. With first and step 10,
            // a segment from 0 to 50 that is inside from 0.4 to 0.9 covers 20 to 45, which is 1 to
            // 3.5: numbers 1, 2, 3 at 20, 30, 40.
            const auto number = [&](double part) {
                return std::clamp((distances[i] + part * length - first) / step, double(next), double(count));
            };
            const double from = std::ceil(number(inside->first)), to = std::floor(number(inside->second));
            // Clamping lets NaN through, and converting that to an int is undefined.
            if (std::isnan(from + to))
                continue; // too long to be measured
            for (next = int(from); next <= to && next < count; ++next)
                found.push_back(first + next * step);
        }
        return found;
    }

private:
    size_t segment(double distance) const
    {
        // Needs at least two points. Leaving out the first and last distance keeps the result a
        // valid segment for whatever distance. With 0, 5, 11, a distance of 5 belongs to segment
        // 1, as does 20, and -3 to segment 0.
        const auto end = std::upper_bound(distances.begin() + 1, distances.end() - 1, distance);
        return size_t(end - distances.begin()) - 1;
    }

    std::span<const QPointF> points;
    std::vector<double> distances;
};

QPointF turned(const QPointF& offset, double angle)
{
    // Angles are in degrees. As y grows downwards on the screen, a positive angle turns clockwise.
    const double sine = std::sin(angle / degrees), cosine = std::cos(angle / degrees);
    return {cosine * offset.x() - sine * offset.y(), sine * offset.x() + cosine * offset.y()};
}

QRectF around(const QPointF& center, const QSizeF& size)
{
    return {center - QPointF(size.width() / 2, size.height() / 2), size};
}

std::vector<QString> charactersOf(const QString& text)
{
    std::vector<QString> characters;
    // Going by UCS-4 keeps a character together that takes two units in a QString.
    for (const char32_t character : text.toUcs4())
        characters.push_back(QString::fromUcs4(&character, 1));
    return characters;
}

/// Repetitions along a line stand so far apart; a line that is too short has one in its middle.
double repetition(const LABEL_INFO& style, double length)
{
    const double wanted = CRenderManager::m_RenderContex.PixelsX(style.LabelRepeat);
    // On a line of 300, a wanted 100 stays 100, while 500 or 0 becomes 150, the middle.
    return wanted > 0 && wanted <= length ? wanted : length / 2;
}

std::vector<double> repeated(const MeasuredLine& line, const LABEL_INFO& style, const QRectF& screen)
{
    const double step = repetition(style, line.length());
    // Written this way round, the test also catches NaN, besides a line without length.
    if (!(step > 0) || !std::isfinite(line.length()))
        return {};
    // A length of 300 with step 100 gives 2, at 100 and 200; with step 150 it gives 1. The limit
    // keeps the number within an int.
    const int count = int(std::min(std::ceil(line.length() / step), 1e6)) - 1; // none at the very end
    return line.stations(screen, step, step, count);
}

} // namespace

TextInfo_st LabelTextInfo(const LABEL_INFO& style)
{
    constexpr double widest = 10'000; // damaged styles may say anything
    const double spacing = CRenderManager::m_RenderContex.PixelsX(style.FontInterval);
    return {.spacing = std::isfinite(spacing) ? int(std::clamp(spacing, -widest, widest)) : 0,
            .vertical = style.LabelVertical};
}

LabelBox LayoutLabel(CGeoRender& render, const LABEL_INFO& style, const QString& first, const QString& second)
{
    const TextInfo_st info = LabelTextInfo(style);
    const QRectF one = render.GetStringRect(first, info);
    // The box stands on the point 0, 0 with its lower left corner. Lines and separator are
    // measured from its upper left corner instead, and -topLeft leads from there to the start of
    // the baseline.
    LabelBox label{.box = {0, -one.height(), one.width(), one.height()}, .lines = {{first, -one.topLeft()}}};
    if (second.isEmpty())
        return label;
    const QRectF two = render.GetStringRect(second, info);
    const double gap = 2 * CRenderManager::m_RenderContex.Zoom();
    QSizeF size;
    QPointF next; // corner of the second line
    if (style.LabelVertical) {
        // Vertical texts stand side by side, level at the top.
        size = {one.width() + gap + two.width(), std::max(one.height(), two.height())};
        next = {one.width() + gap, 0};
        label.separator = QLineF(one.width() + gap / 2, 0, one.width() + gap / 2, size.height());
    } else {
        // The narrower line is centred. Widths 40 and 60, heights 10 and a gap of 2 make 60 by 22:
        // the first line moves right by 10, the second starts at height 12, the separator lies at
        // 11.
        size = {std::max(one.width(), two.width()), one.height() + gap + two.height()};
        next = {(size.width() - two.width()) / 2, one.height() + gap};
        label.lines[0].start.rx() += (size.width() - one.width()) / 2;
        label.separator = QLineF(0, one.height() + gap / 2, size.width(), one.height() + gap / 2);
    }
    label.box = {0, -size.height(), size.width(), size.height()};
    label.lines.push_back({second, next - two.topLeft()});
    // Only the line between the texts goes; the gap remains.
    if (!style.LabelSeparator)
        label.separator = {};
    return label;
}

std::vector<QPointF> LabelStations(const LABEL_INFO& style, std::span<const QPointF> line,
                                   const QRectF& screen)
{
    const MeasuredLine measured(line);
    std::vector<QPointF> places;
    for (const double distance : repeated(measured, style, screen))
        places.push_back(measured.point(distance));
    return places;
}

std::vector<LabelRun> LayAlongLine(CGeoRender& render, const LABEL_INFO& style, const QString& first,
                                   const QString& second, std::span<const QPointF> line, const QRectF& screen)
{
    TextInfo_st info = LabelTextInfo(style);
    // A text along a line is laid as one straight piece, which vertical writing would not fit.
    info.vertical = false;
    const QRectF one = render.GetStringRect(first, info), two = render.GetStringRect(second, info);
    const double reach = std::max(one.width(), two.width()) / 2;
    const MeasuredLine measured(line);
    std::vector<LabelRun> runs;
    // The screen is widened by half the longer text, as a text with its middle outside can still
    // reach in.
    for (const double distance : repeated(measured, style, screen.adjusted(-reach, -reach, reach, reach))) {
        const QPointF direction = measured.direction(distance);
        double angle = std::atan2(direction.y(), direction.x()) * degrees;
        // Half a turn keeps the text readable from left to right: 120 becomes -60, and -135
        // becomes 45.
        if (std::abs(angle) > 90) // never on its head
            angle += angle > 0 ? -180 : 180;
        LabelRun run;
        const auto lay = [&](const QString& text, const QRectF& box, double above) {
            // The shift is square to the text, so a positive value lies above it even when it is
            // turned.
            const QPointF middle = measured.point(distance) + turned({0, -above}, angle);
            run.pieces.push_back({text, middle - turned(box.center(), angle), angle});
            const auto count = int(text.size());
            // Small upright boxes follow a slanted text more closely than one large box would. A
            // width of 40 with 4 units puts their centres at -15, -5, 5 and 15. An empty text gets
            // no boxes.
            const double width = box.width() / count;
            for (int i = 0; i < count; ++i) {
                const QPointF center = middle + turned({(i + 0.5) * width - box.width() / 2, 0}, angle);
                run.boxes.push_back(around(center, {width, box.height()}));
            }
        };
        if (second.isEmpty()) {
            lay(first, one, style.FontOffset / 2.0);
        } else {
            // The two names stand on either side of the line, so only the size of the offset
            // counts. Offset 4, zoom 1 and heights of 10 give centres 8 above and 8 below.
            const double apart = std::abs(style.FontOffset / 2.0) + CRenderManager::m_RenderContex.Zoom();
            lay(first, one, apart + one.height() / 2);
            lay(second, two, -apart - two.height() / 2);
        }
        runs.push_back(std::move(run));
    }
    return runs;
}

std::vector<LabelRun> ScatterAlongLine(CGeoRender& render, const LABEL_INFO& style, const QString& text,
                                       std::span<const QPointF> line, const QRectF& screen)
{
    const RenderContex& context = CRenderManager::m_RenderContex;
    const std::vector<QString> characters = charactersOf(text);
    const double count = double(characters.size()), interval = context.PixelsX(style.FontInterval),
                 pixel = context.Zoom();
    const MeasuredLine measured(line);
    // Each character needs the interval and 10 pixels more, otherwise the line stays without a
    // name.
    if (characters.empty() || count > longestName || !std::isfinite(measured.length()) ||
        measured.length() < (interval + 10 * pixel) * count)
        return {};
    std::vector<QRectF> sizes; // seen from the start of each baseline
    QSizeF largest;
    for (const QString& character : characters) {
        sizes.push_back(render.GetStringRect(character));
        largest = largest.expandedTo(sizes.back().size());
    }
    // All characters stand on one baseline.
    const double middleY = render.GetStringRect(text).center().y();
    // The pitch leaves room for neighbours on a slanted line too. Characters of 10 by 10 with
    // pixel 1 and interval 0 give max(13, 15.4) / 1.4 = 11.
    const double pitch = std::max(1.3 * largest.height(), 1.4 * (largest.width() + pixel)) / 1.4 + interval;
    const double runLength = count * pitch;
    // Never less than the run itself, so that successive runs don't overlap.
    const double repeat = std::max(context.PixelsX(style.LabelRepeat), runLength);
    int runCount = int(std::min(measured.length() / repeat, 1e6));
    // Each run is centred in its stretch: a length of 1000, runs of 200 and a repeat of 400 give 2
    // runs, from 100 and 500. If not even one stretch fits, a single run is centred on the whole
    // line.
    double margin = (repeat - runLength) / 2;
    if (runCount < 1) {
        if (measured.length() < runLength)
            return {};
        runCount = 1;
        margin = (measured.length() - runLength) / 2;
    }

    std::vector<LabelRun> runs;
    // Stations are the starts of runs, which can reach into the screen from as far as their
    // length.
    const QRectF nearScreen = screen.adjusted(-runLength, -runLength, runLength, runLength);
    for (const double start : measured.stations(nearScreen, margin, repeat, runCount)) {
        // The second point is the place of the last character, one pitch before the end of the
        // run.
        const QPointF from = measured.point(start), to = measured.point(start + runLength - pitch);
        const bool steep = std::abs(to.y() - from.y()) > std::abs(to.x() - from.x());
        // Steep runs are read from top to bottom, others from left to right. On a line drawn the
        // other way, the first character goes to the last place.
        const bool reversed = steep ? to.y() < from.y() : to.x() < from.x();
        LabelRun run;
        for (size_t i = 0; i < characters.size(); ++i) {
            const size_t place = reversed ? characters.size() - 1 - i : i;
            const double distance = start + double(place) * pitch;
            const QPointF direction = measured.direction(distance);
            double angle = 0;
            if (!style.FontNorth) {
                angle = std::atan2(direction.y(), direction.x()) * degrees;
                // Brings the characters upright on steep lines: straight down gives 90 - 90 = 0,
                // straight up gives -90 + 180 - 90 = 0.
                angle += (reversed ? 180 : 0) - (steep ? 90 : 0);
            }
            // Points up the screen for a line drawn to the right, so the side of the offset
            // follows the drawing direction.
            const QPointF normal(direction.y(), -direction.x());
            const QPointF center = measured.point(distance) + style.FontOffset / 2.0 * normal;
            run.pieces.push_back(
                {characters[i], center - turned({sizes[i].center().x(), middleY}, angle), angle});
            const QRectF box = around(center, largest);
            const bool crowded = std::any_of(run.boxes.begin(), run.boxes.end(), [&](const QRectF& other) {
                const QRectF common = box & other;
                // Sharp bends push characters together. Boxes of 10 by 10 that are 6 apart share
                // 40 of 100 and are too close; 8 apart they share 20 and may stay.
                return common.width() * common.height() > 0.3 * box.width() * box.height();
            });
            if (crowded)
                break;
            run.boxes.push_back(box);
        }
        // A crowded character has left a piece but no box, so comparing the boxes drops the whole
        // run rather than showing part of a name.
        if (run.boxes.size() == characters.size())
            runs.push_back(std::move(run));
    }
    return runs;
}
