#include "program/views/record_form.h"

#include <QHBoxLayout>
#include <QLabel>

#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "program/views/vehicle_box.h"

using namespace std::chrono_literals;

namespace {
enum Location : int
{
    Recorder,
    Storage
};
}

RecordForm::RecordForm(CDunmarrowApp& app, LogTimeSpan* span, bool offersAll)
    : app(app),
      time(span),
      firstRow(new QHBoxLayout),
      vehicleLabel(new QLabel),
      vehicle(new VehicleBox(app, offersAll)),
      locationLabel(new QLabel),
      location(new QComboBox),
      serverLabel(new QLabel),
      serverList(new QComboBox),
      trouble(new QLabel),
      search(app.library)
{
    Theme::setLook(trouble, Theme::Look::Error);
    vehicle->setMinimumWidth(140); // where there is little room
    serverList->setMinimumWidth(140);
    firstRow->addWidget(time, 1);
    lastInOrder = serverList;
    auto fields = new QHBoxLayout;
    for (QWidget* widget : std::initializer_list<QWidget*>{vehicleLabel, vehicle, locationLabel, location,
                                                           serverLabel, serverList, trouble})
        fields->addWidget(widget);
    fields->addStretch();
    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addLayout(firstRow);
    column->addLayout(fields);

    location->addItems({{}, {}});
    location->setCurrentIndex(Storage);
    connect(location, &QComboBox::currentIndexChanged, this, &RecordForm::findServers);
    connect(vehicle, &QComboBox::currentIndexChanged, this, &RecordForm::findServers);
    connect(vehicle, &QComboBox::currentTextChanged, this, &RecordForm::findServers); // typed
    again.setInterval(10s);
    again.setSingleShot(true);
    connect(&again, &QTimer::timeout, this, [this] {
        if (isVisible())
            findServers();
        else
            again.start();
    });
    ReloadTexts();
    findServers();
}

void RecordForm::addButton(QWidget* button)
{
    firstRow->addWidget(button);
    setTabOrder(lastInOrder, button);
    lastInOrder = button;
}

void RecordForm::ReloadTexts()
{
    time->ReloadTexts();
    vehicle->ReloadTexts();
    vehicleLabel->setText(LoadText(1158));
    locationLabel->setText(LoadText(1154));
    location->setItemText(Recorder, LoadText(265));
    location->setItemText(Storage, LoadText(266));
    serverLabel->setText(LoadText(1155));
}

void RecordForm::setFieldsEnabled(bool enabled)
{
    for (QWidget* field : std::initializer_list<QWidget*>{time, vehicle, location, serverList})
        field->setEnabled(enabled);
}

bool RecordForm::isAll() const
{
    return vehicle->isAll();
}

bool RecordForm::fromStorage() const
{
    return location->currentIndex() == Storage;
}

std::vector<VideoRequest> RecordForm::vehicles() const
{
    if (isAll())
        return app.devices.GetVideoRequests();
    const auto device = vehicle->device();
    return device && (!fromStorage() || place()) ? std::vector{*device} : std::vector<VideoRequest>();
}

RecordPlace RecordForm::place() const
{
    const int chosen = serverList->currentIndex();
    return fromStorage() && chosen >= 0 ? RecordPlace(servers[size_t(chosen)]) : std::nullopt;
}

/// Of all vehicles, each has its own.
void RecordForm::findServers()
{
    const auto device = vehicle->device();
    const bool isWanted = device && fromStorage();
    const DeviceId next = isWanted ? device->PUID : DeviceId();
    if (isWanted && next == serversOf)
        return;
    serversOf = next;
    again.stop();
    search.cancel();
    servers.clear();
    serverList->clear();
    trouble->clear();
    serverLabel->setVisible(isWanted);
    serverList->setVisible(isWanted);
    if (!isWanted)
        return;
    search.findServers(*device, [this](const RecordSearch::Servers& found) {
        if (!found || found->empty()) {
            serversOf = {};
            again.start();
            return trouble->setText(LoadText(found ? 1218 : 1220));
        }
        servers = found.value;
        for (const VodServerEntry& server : servers)
            serverList->addItem(server.VodServerName);
    });
}
