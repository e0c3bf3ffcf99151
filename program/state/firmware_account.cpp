#include "program/state/firmware_account.h"

#include "support/base/files.h"
#include "support/base/protected_text.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {
/// Tells an encrypted password from one that was typed.
constexpr QLatin1String protectedMark("protected:");
} // namespace

FirmwareAccount ReadFirmwareAccount()
{
    const auto file = readFile(Folders::settings() + "/SysConfig.xml"_L1);
    const auto document = file ? parseXml(*file) : std::nullopt;
    if (!document)
        return {};
    const auto text = [&document](QStringView name) {
        const XmlElement* element = document->find(name);
        return element ? element->text.trimmed() : QString();
    };
    QString password = text(u"FirmwarePassword");
    if (password.startsWith(protectedMark))
        password = UnprotectText(password.sliced(protectedMark.size())).value_or(QString());
    return {text(u"FirmwareUser"), password};
}

bool ProtectFirmwarePassword(XmlElement& sysConfig)
{
    XmlElement* element = sysConfig.find(u"FirmwarePassword");
    const QString password = element ? element->text.trimmed() : QString();
    if (password.isEmpty() || password.startsWith(protectedMark))
        return false;
    const auto text = ProtectText(password);
    if (text)
        element->text = protectedMark + *text;
    return text.has_value();
}
