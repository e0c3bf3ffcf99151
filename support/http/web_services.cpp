#include "support/http/web_services.h"

#include "support/base/files.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

WebService ReadWebService(const QString& name)
{
    const QString path = Folders::data() + "/WebServices.xml"_L1;
    QString error = u"cannot be read"_s;
    const std::optional<QByteArray> file = readFile(path);
    const std::optional<XmlElement> root = file ? parseXml(*file, &error) : std::nullopt;
    if (!root) {
        qWarning("%s: %s", qPrintable(path), qPrintable(error));
        return {};
    }
    for (const XmlElement& service : root->children) {
        if (service.attribute(u"name") == name)
            return {.servers = service.attribute(u"servers").simplified().split(u' ', Qt::SkipEmptyParts),
                    .home = service.attribute(u"home"),
                    .key = service.attribute(u"key")};
    }
    return {};
}
