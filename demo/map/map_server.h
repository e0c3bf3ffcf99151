#pragma once

#include <QCache>
#include <QThreadPool>

#include "demo/fleet/routes.h"
#include "demo/wire/message_server.h"
#include "demo/wire/script.h"

namespace demo {

/// Map tiles, addresses, places and directions over HTTP.
class MapServer : public MessageServer
{
public:
    explicit MapServer(Script& script);
    ~MapServer() override;

protected:
    void received(QTcpSocket* socket, const Message& message) override;

private:
    void sendTile(QTcpSocket* socket, const QByteArray& request, const Values& query, const DemoReply& reply);

    QByteArray directions(const Values& query);

    Script& script;
    std::optional<Routes> routes;                    ///< once somebody has asked for a way
    QCache<QByteArray, QByteArray> tiles{100 << 20}; ///< by request, limited in bytes
    QThreadPool painters;
};

} // namespace demo
