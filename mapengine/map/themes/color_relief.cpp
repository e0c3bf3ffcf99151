#include "mapengine/map/themes/color_relief.h"

#include <algorithm>
#include <cmath>

#include <QFile>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

QRgb colorOf(const QStringList& tokens, qsizetype red, int alpha = 255)
{
    const auto channel = [&tokens](qsizetype i) { return std::clamp(tokens[i].toInt(), 0, 255); };
    return qRgba(channel(red), channel(red + 1), channel(red + 2), std::clamp(alpha, 0, 255));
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
    const auto found = colors.find(name.toLower());
    return found == colors.end() ? std::nullopt : std::optional(found->second);
}

} // namespace

QRgb BlendColors(QRgb from, QRgb to, double part)
{
    const auto channel = [part](int first, int second) {
        return int(std::clamp(first + part * (second - first) + 0.45, 0.0, 255.0));
    };
    return qRgba(channel(qRed(from), qRed(to)), channel(qGreen(from), qGreen(to)),
                 channel(qBlue(from), qBlue(to)), channel(qAlpha(from), qAlpha(to)));
}

std::optional<QRgb> CColorRelief::GetRGBA(double height) const
{
    const auto upper = stops.upper_bound(height);
    if (upper == stops.end())
        return {};
    if (upper == stops.begin())
        return upper->second;
    const auto lower = std::prev(upper);
    return BlendColors(lower->second, upper->second, (height - lower->first) / (upper->first - lower->first));
}

bool CColorRelief::LoadFromColorFile(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return false;
    Clear();
    static const QRegularExpression separators(u"[ ,\\t:]+"_s);
    for (bool inPairs = false; !file.atEnd();) {
        const QString line = QString::fromLocal8Bit(file.readLine()).trimmed();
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
            AddElement(tokens[0].toDouble(), colorOf(tokens, 1));
            AddElement(tokens[4].toDouble(), colorOf(tokens, 5));
        } else if (tokens.size() == 4 && tokens[0].compare(u"N"_s, Qt::CaseInsensitive) == 0) {
            AddElement(noData, colorOf(tokens, 1));
        }
    }
    return true;
}

/// A height and its colour: by name, or as red, green and blue, and perhaps an alpha.
void CColorRelief::addLine(const QStringList& tokens)
{
    if (tokens.size() < 2)
        return;
    double height = tokens[0].toDouble();
    if (tokens[0].compare(u"nv"_s, Qt::CaseInsensitive) == 0) {
        height = noData;
    } else if (tokens[0].size() > 1 && tokens[0].endsWith(u'%')) {
        const double percent = tokens[0].chopped(1).toDouble();
        if (percent < 0 || percent > 100)
            return;
        height = low + percent / 100 * (high - low);
    }
    if (tokens.size() >= 4)
        AddElement(height, colorOf(tokens, 1, tokens.size() > 4 ? tokens[4].toInt() : 255));
    else if (const auto color = namedColor(tokens[1]))
        AddElement(height, tokens.size() == 3 ? qRgba(qRed(*color), qGreen(*color), qBlue(*color),
                                                      std::clamp(tokens[2].toInt(), 0, 255))
                                              : *color);
}
