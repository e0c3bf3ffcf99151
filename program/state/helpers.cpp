#include "program/state/helpers.h"

#include <cmath>
#include <numbers>

#include <QFileInfo>

#include "program/controls/texts.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {
const XmlElement* findError(const XmlElement& element, const QString& key)
{
    if (element.name == "error"_L1 && element.attribute(u"value") == key)
        return &element;
    for (const XmlElement& child : element.children) {
        if (const XmlElement* found = findError(child, key))
            return found;
    }
    return nullptr;
}
} // namespace

QString GetErrorText(quint32 code, const QString& reportPath)
{
    if (const auto document = readFile(reportPath)) {
        const auto report = parseXml(*document);
        const QString key = fillText(u"0x%08x"_s, {code});
        if (const XmlElement* error = report ? findError(*report, key) : nullptr)
            return error->attribute(u"desc");
    }
    return fillText(u"%s 0x%x"_s, {LoadText(14), code});
}

std::optional<QString> GetQueryValue(const QString& text, const QString& key)
{
    for (const QStringView pair : QStringView(text).split(u'&')) {
        const qsizetype sign = pair.indexOf(u'=');
        if (sign > 0 && pair.first(sign) == key)
            return pair.sliced(sign + 1).toString();
    }
    return {};
}

double GetDistanceKm(double latitude1, double longitude1, double latitude2, double longitude2)
{
    constexpr double earthDiameter = 12756.274;
    constexpr double radians = std::numbers::pi / 180;
    const double acrossLatitude = std::sin((latitude2 - latitude1) * radians / 2);
    const double acrossLongitude = std::sin((longitude2 - longitude1) * radians / 2);
    const double distance = earthDiameter * std::asin(std::sqrt(acrossLongitude * acrossLongitude *
                                                                    std::cos(latitude1 * radians) *
                                                                    std::cos(latitude2 * radians) +
                                                                acrossLatitude * acrossLatitude));
    return std::round(distance * 10000) / 10000;
}

std::optional<QByteArray> Base64Decode(QByteArrayView text)
{
    QByteArray code;
    for (const char character : text) {
        if ((character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z') ||
            (character >= '0' && character <= '9') || character == '+' || character == '/' ||
            character == '=')
            code += character;
    }
    if (code.size() % 4 != 0)
        return {};
    auto decoded = QByteArray::fromBase64Encoding(code, QByteArray::AbortOnBase64DecodingErrors);
    if (!decoded)
        return {};
    return *decoded;
}

bool ShowHelpManual()
{
    const QString manual = Folders::data() + "/Manual.pdf"_L1;
    return QFileInfo::exists(manual) && openOnDesktop(manual);
}
