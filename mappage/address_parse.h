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
    /// Whether the service said anything.
    bool HasAnswered() const { return answered; }

private:
    QString makeUrl(const PointD& place, const QString& ownUrl) const;
    QString readAddress(const QByteArray& answer) const;

    int service;
    HttpClient http;
    QString address;
    bool answered = false;
};

// These wait for a web service until they are stopped. Nothing when it doesn't answer.

/// Places that it knows by a name, still without their addresses.
std::optional<std::vector<PlaceResult>> FindPlaces(const QString& name, const std::stop_token& stop);
std::optional<QString> FindPlaceAddress(const PointD& place, const std::stop_token& stop);
