#pragma once

#include "netclient/session/request.h"
#include "support/records/device_node.h"

/// A gateway through which devices of a foreign domain are reached.
struct CsgRoute
{
    QString CSGIP;
    int CSGPORT = 0;
};
Answer<CsgRoute> QueryCsgRoute(LibInstance& instance, const VideoRequest& request);

/// Commands to one device. Each has a connection of its own, so any number may run side by side. Without a
/// login they fail and open none.

/// What came back on the connection of a command.
struct DeviceAnswer
{
    QByteArray message; ///< the whole of it
    QByteArray body;
};
/// Sends a command whose query is complete. SendFailed when it could not be sent whole, NoAnswer when no
/// whole answer came.
Answer<DeviceAnswer> exchangeWithDevice(LibInstance& instance, QByteArrayView method, QByteArrayView command,
                                        const QueryText& query);
/// Its document. NoDeviceAnswer when none came; Failed when it could not be sent or read, unless there was no
/// way to the device.
Answer<XmlElement> readDeviceAnswer(const Answer<DeviceAnswer>& sent);

/// Asks a device; the values stand in the query between the gateway and the domain, the last ones behind it.
/// What the answer holds is the caller's business.
Answer<DeviceAnswer> queryDevice(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                                 const QueryText& values, const QueryText& last = QueryText());
/// The same for those who need its document.
Answer<XmlElement> AskDevice(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                             const QueryText& values, const QueryText& last = QueryText());
/// The same for those who are not told when the device is silent: Failed.
Answer<XmlElement> SendDeviceCommand(LibInstance& instance, const VideoRequest& request,
                                     QByteArrayView command, const QueryText& values);
/// Sends a document made by deviceDocument(). The answer's verdict is the caller's business. May it be sent?
/// That is asked at the last moment, when there is a connection.
Answer<XmlElement> PostToDevice(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                                const XmlElement& document, const std::function<bool()>& maySend = {});
/// The same; Ok only when the answer says "OK".
KestriloResult PostDeviceCommand(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                                 const XmlElement& document, const std::function<bool()>& maySend = {});
/// The document of a command, with the user and the device in it.
XmlElement deviceDocument(LibInstance& instance, const VideoRequest& request, QByteArrayView command);

/// Sends without waiting for an answer: for movements, which must not lag behind the operator's hand. What is
/// sent next arrives later.
KestriloResult sendToDevice(LibInstance& instance, const VideoRequest& request, QByteArrayView command,
                            const QueryText& values);
