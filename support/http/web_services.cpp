#include "support/http/web_services.h"

#include <QFileInfo>

#include "support/base/files.h"
#include "support/base/xml.h"

using namespace Qt::StringLiterals;

namespace {

std::optional<WebService> find(const QString& path, const QString& name)
{
    QString error = u"cannot be read"_s;
    const std::optional<QByteArray> file = readFile(path);
    const std::optional<XmlElement> root = file ? parseXml(*file, &error) : std::nullopt;
    if (!root) {
        qWarning("%s: %s", qPrintable(path), qPrintable(error));
        return {};
    }
    for (const XmlElement& service : root->children) {
        if (service.attribute(u"name") == name)
            return WebService{.servers =
                                  service.attribute(u"servers").simplified().split(u' ', Qt::SkipEmptyParts),
                              .home = service.attribute(u"home"),
                              .key = service.attribute(u"key")};
    }
    return {};
}

} // namespace

WebService ReadWebService(const QString& name)
{
    const QString own = Folders::settings() + "/WebServices.xml"_L1;
    std::optional<WebService> service;
    if (QFileInfo::exists(own))
        service = find(own, name);
    if (!service)
        service = find(Folders::data() + "/WebServices.xml"_L1, name);
    return service.value_or(WebService());
}
