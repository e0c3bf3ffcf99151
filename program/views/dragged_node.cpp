#include "program/views/dragged_node.h"

#include <QMimeData>

using namespace Qt::StringLiterals;

namespace {
const QString format = u"application/x-dunmarrow-node"_s;
}

QMimeData* dragNode(const DeviceId& node)
{
    auto data = new QMimeData;
    data->setData(format, node.text().toLatin1());
    return data;
}

std::optional<VideoRequest> draggedNode(const QMimeData* data, const CManageList& devices)
{
    const DeviceId id(QString::fromLatin1(data->data(format)));
    const auto node = id.isEmpty() ? std::nullopt : devices.FindNodeById(id);
    return node ? std::optional(node->device) : std::nullopt;
}
