#pragma once

#include <QStringList>

#include "support/http/export.h"

/// A public web service, as WebServices.xml names it: that in the settings folder, if there is one, and else
/// the one in the data folder. Empty texts where nothing is known.
struct WebService
{
    QStringList servers; ///< addresses without a path; any of them will do
    QString home;        ///< the page that the service itself shows
    QString key;         ///< what it wants to know its callers by
};

HTTP_EXPORT WebService ReadWebService(const QString& name);
