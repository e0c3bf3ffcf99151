#pragma once

#include <QStringList>

#include "support/http/export.h"

/// A public web service, as WebServices.xml in the data folder names it. Empty texts where nothing is known.
struct WebService
{
    QStringList servers; ///< addresses without a path; any of them will do
    QString home;        ///< the page that the service itself shows
    QString key;         ///< what it wants to know its callers by
};

HTTP_EXPORT WebService ReadWebService(const QString& name);
