#include "program/state/helpers.h"

#include <cmath>
#include <map>

#include <QFileInfo>
#include <QHash>

#include "program/controls/texts.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"
#include "support/base/xml.h"
#include "support/geometry/sphere.h"

using namespace Qt::StringLiterals;

namespace {
using ErrorTexts = QHash<QString, QString>; ///< by the code as it is written in the file

void readErrors(const XmlElement& element, ErrorTexts& texts)
{
    if (const QString code = element.attribute(u"value"); element.name == "error"_L1 && !texts.contains(code))
        texts[code] = element.attribute(u"desc");
    for (const XmlElement& child : element.children)
        readErrors(child, texts);
}

/// Each file is read once.
const ErrorTexts& errorsOf(const QString& reportPath)
{
    static std::map<QString, ErrorTexts> reports;
    const auto [report, isNew] = reports.try_emplace(reportPath);
    if (isNew) {
        const auto file = readFile(reportPath);
        if (const auto document = file ? parseXml(*file) : std::nullopt)
            readErrors(*document, report->second);
    }
    return report->second;
}
} // namespace

QString GetErrorText(quint32 code, const QString& reportPath)
{
    const ErrorTexts& texts = errorsOf(reportPath);
    const auto known = texts.find(fillText(u"0x%08x"_s, {code}));
    return known != texts.end() ? *known : fillText(u"%s 0x%x"_s, {LoadText(14), code});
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
    const double metres = Sphere::Distance({longitude1, latitude1}, {longitude2, latitude2});
    return std::round(metres * 10) / 10000;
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
