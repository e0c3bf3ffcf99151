/*
 * Turns heights into colours by means of stops, which come from AddElement or from a text file.
 * Loading splits each line into tokens, turns them into an optional height and an optional colour,
 * and adds a stop only if both are there. A file starts out with one stop per line; a COLOR_MODEL
 * header switches the lines after it to two stops each. Looking up a height finds the stops on
 * both sides and blends their colours.
 */
#include "mapengine/map/themes/color_relief.h"

#include <algorithm>
#include <cmath>

#include <QFile>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

std::optional<double> numberOf(const QString& token)
{
    // The conversion also accepts words such as inf and nan, hence the second check.
    bool isNumber = false;
    const double number = token.toDouble(&isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

std::optional<int> channelOf(const QString& token)
{
    const auto number = numberOf(token);
    // Clamped first and then cut: 300 becomes 255 and 12.7 becomes 12.
    return number ? std::optional(int(std::clamp(*number, 0.0, 255.0))) : std::nullopt;
}

/// Three numbers; none if one is missing.
std::optional<QRgb> colorOf(const QStringList& tokens, qsizetype first)
{
    // The callers make sure that there are three tokens from first on.
    const auto red = channelOf(tokens[first]), green = channelOf(tokens[first + 1]),
               blue = channelOf(tokens[first + 2]);
    return red && green && blue ? std::optional(qRgb(*red, *green, *blue)) : std::nullopt;
}

std::optional<QRgb> namedColor(const QString& name)
{
    static const std::map<QString, QRgb> colors = {
        {u"white"_s, 0xffffffff},   {u"black"_s, 0xff000000},  {u"red"_s, 0xffff0000},
        {u"green"_s, 0xff00ff00},   {u"blue"_s, 0xff0000ff},   {u"yellow"_s, 0xffffff00},
        {u"magenta"_s, 0xffff00ff}, {u"cyan"_s, 0xff00ffff},   {u"aqua"_s, 0xff00bfbf},
        {u"grey"_s, 0xffbfbfbf},    {u"gray"_s, 0xffbfbfbf},   {u"orange"_s, 0xffff7f00},
        {u"brown"_s, 0xffbf7f3f},   {u"purple"_s, 0xff7f00ff}, {u"violet"_s, 0xff7f00ff},
        {u"indigo"_s, 0xff007fff}};
    // Case doesn't matter; an unknown name gives no colour, and its line is then left out.
    const auto found = colors.find(name.toLower());
    return found == colors.end() ? std::nullopt : std::optional(found->second);
}

} // namespace

QRgb BlendColors(QRgb from, QRgb to, double part)
{
    // Adding 0.45 before the cut rounds to the nearest number, with halves going down: halfway
    // from 10 to 11 is 10.95, which gives 10.
    const auto channel = [part](int first, int second) {
        return int(std::clamp(first + part * (second - first) + 0.45, 0.0, 255.0));
    };
    return qRgba(channel(qRed(from), qRed(to)), channel(qGreen(from), qGreen(to)),
                 channel(qBlue(from), qBlue(to)), channel(qAlpha(from), qAlpha(to)));
}

std::optional<QRgb> CColorRelief::GetRGBA(double height) const
{
    // The first stop above the height. For NaN there is none, so it gets no colour, just like the
    // highest stop itself.
    const auto upper = stops.upper_bound(height);
    if (upper == stops.end())
        return {};
    // Below the lowest stop its colour is used unchanged.
    if (upper == stops.begin())
        return upper->second;
    // With stops at 0 and 100, a height of 25 is blended with part 0.25. Keys of a map differ, so
    // the divisor is never 0.
    const auto lower = std::prev(upper);
    return BlendColors(lower->second, upper->second, (height - lower->first) / (upper->first - lower->first));
}

bool CColorRelief::LoadFromColorFile(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return false;
    // Only after the file is open, so that a failure to open it keeps the old stops.
    Clear();
    static const QRegularExpression separators(u"[ ,\\t:]+"_s);
    for (bool inPairs = false; !file.atEnd();) {
        const QString line = QString::fromLocal8Bit(file.readLine()).trimmed();
        // The header itself starts like a comment, so it has to be looked at before comments are
        // skipped.
        if (line.startsWith(u'#') && line.contains(u"COLOR_MODEL"_s)) {
            if (!line.contains(u"COLOR_MODEL = RGB"_s))
                return false;
            inPairs = true;
        }
        if (line.startsWith(u'#') || line.startsWith(u'/'))
            continue;
        const QStringList tokens = line.split(separators, Qt::SkipEmptyParts);
        if (!inPairs) {
            addLine(tokens);
        } else if (tokens.size() == 8) {
            // Eight tokens are the two ends of a range, each a height with red, green and blue.
            add(numberOf(tokens[0]), colorOf(tokens, 1));
            add(numberOf(tokens[4]), colorOf(tokens, 5));
        } else if (tokens.size() == 4 && tokens[0].compare(u"N"_s, Qt::CaseInsensitive) == 0) {
            // The colour for gaps is stored as an ordinary stop at the height noData.
            add(noData, colorOf(tokens, 1));
        }
    }
    return true;
}

/// A height and its colour: by name, or as red, green and blue, and perhaps an alpha.
void CColorRelief::addLine(const QStringList& tokens)
{
    if (tokens.size() < 2)
        return;
    std::optional<double> height = numberOf(tokens[0]);
    if (tokens[0].compare(u"nv"_s, Qt::CaseInsensitive) == 0) {
        height = noData;
    } else if (tokens[0].endsWith(u'%')) {
        height = numberOf(tokens[0].chopped(1));
        if (!height || *height < 0 || *height > 100)
            return;
        // With low 200 and high 1000, 25% is the height 400.
        height = low + *height / 100 * (high - low);
    }
    // Two or three tokens mean a colour name with perhaps an alpha, as in "100 red 128"; four or
    // more mean red, green and blue, with the alpha in the fifth.
    const bool isNamed = tokens.size() < 4;
    std::optional<QRgb> color = isNamed ? namedColor(tokens[1]) : colorOf(tokens, 1);
    const qsizetype last = isNamed ? 2 : 4;
    // An alpha that is missing or no number leaves the colour opaque.
    if (const auto alpha = tokens.size() > last ? channelOf(tokens[last]) : std::nullopt; color && alpha)
        color = (*color & 0xffffff) | QRgb(*alpha) << 24;
    add(height, color);
}

/// What a line doesn't say as it should is left out.
void CColorRelief::add(std::optional<double> height, std::optional<QRgb> color)
{
    if (height && color)
        AddElement(*height, *color);
}
