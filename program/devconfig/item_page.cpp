#include "program/devconfig/item_page.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QPushButton>

#include "program/devconfig/channel_copy_dlg.h"

ItemChoice::ItemChoice(ValueForm& form, quint32 label, quint32 copyText) : box(new QComboBox)
{
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // names may be long
    box->view()->setTextElideMode(Qt::ElideMiddle);
    form.addRow(label, box);
    form.keepUsable(box);
    connect(box, &QComboBox::activated, this, [this](int index) {
        if (index != shown)
            emit chosen(index);
    });
    if (copyText == 0)
        return;
    button = new QPushButton;
    form.addBeside(button);
    form.setTextOf(button, copyText);
    connect(button, &QPushButton::clicked, this, &ItemChoice::askWhereTo);
}

void ItemChoice::setNames(const QStringList& names)
{
    box->clear();
    box->addItems(names);
    setIndex(shown < names.size() ? shown : 0);
}

void ItemChoice::setIndex(int index)
{
    shown = index;
    box->setCurrentIndex(index);
    box->setToolTip(box->currentText());
}

void ItemChoice::askWhereTo()
{
    QStringList names;
    for (int i = 0; i < box->count(); ++i)
        names += box->itemText(i);
    CChannelCopyDlg dialog(names, shown, button);
    if (dialog.exec() == QDialog::Accepted)
        emit copyWanted(dialog.chosen());
}

std::vector<VideoRequest> camerasOf(const CDunmarrowApp& app, const DeviceId& device,
                                    const std::vector<ChannelType>& types, size_t most)
{
    const std::vector<DEVICE_NODE> nodes = app.devices.GetDeviceNodes(device);
    std::vector<VideoRequest> found;
    for (const ChannelType type : types) {
        for (const DEVICE_NODE& node : nodes) {
            if (node.kind == DeviceNodeKind::Channel && node.device.GUType == type && found.size() < most)
                found.push_back(node.device);
        }
        if (!found.empty())
            break;
    }
    return found;
}

std::vector<int> channelsOf(const std::vector<VideoRequest>& cameras)
{
    std::vector<int> numbers;
    for (const VideoRequest& camera : cameras)
        numbers.push_back(camera.GUID.channelNumber());
    return numbers;
}
