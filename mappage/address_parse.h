#pragma once

#include "mappage/tamsel.h"
#include "support/http/http.h"

class CAddressParse
{
public:
    CAddressParse(int service, const HttpOptions& options, std::stop_token stop = {})
        : service(service), http(options, std::move(stop))
    {
    }

    /// See GisOpenParseURL.
    int Find(const PointD& place, const QString& ownUrl);
    const QString& GetAddress() const { return address; }

private:
    QString makeUrl(const PointD& place, const QString& ownUrl) const;
    QString readAddress(const QByteArray& answer) const;

    int service;
    HttpClient http;
    QString address;
};

/// Places that the web service knows by a name, with their addresses. Waits for it until it is stopped;
/// nothing when it doesn't answer.
std::optional<std::vector<PlaceResult>> FindPlaces(const QString& name, const std::stop_token& stop);
