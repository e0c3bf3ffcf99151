#include "program/live/car_info.h"

#include <QGridLayout>
#include <QLabel>
#include <QScrollArea>

#include "program/controls/background_tree.h"
#include "program/controls/texts.h"
#include "program/views/vehicle_list.h"

using namespace Qt::StringLiterals;

CDlgCarInfo::CDlgCarInfo(CDunmarrowApp& app, QWidget* parent)
    : PopupWindow(parent),
      app(app),
      list(new CTreeCtrlBT),
      title(new QLabel),
      address(new QLabel),
      remark(new QLabel)
{
    resize(560, 320);
    list->setFixedWidth(180);
    Theme::setLook(title, Theme::Look::PageTitle);
    title->setWordWrap(true);

    auto details = new QWidget;
    auto grid = new QGridLayout(details);
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(2, 1);
    for (const auto& [value, text] : {std::pair<QLabel*, quint32>{address, 1956}, {remark, 1957}}) {
        auto label = new QLabel;
        labels.emplace_back(label, text);
        value->setWordWrap(true);
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        grid->addWidget(label, grid->count() / 2, 0, Qt::AlignTop | Qt::AlignRight);
        grid->addWidget(value, grid->count() / 2, 1, Qt::AlignTop);
    }
    auto scroll = new QScrollArea; // remarks may be long
    scroll->setWidget(details);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);

    auto right = new QVBoxLayout;
    right->addWidget(title);
    right->addWidget(scroll, 1);
    auto layout = new QHBoxLayout(this);
    layout->addWidget(list);
    layout->addLayout(right, 1);
    connect(list, &QTreeWidget::currentItemChanged, this, [this](const QTreeWidgetItem* item) {
        if (item && item->parent())
            showVehicle(vehicles[size_t(list->currentIndex().row())].PUID);
    });
    // Address and remark may come later than the window.
    connect(&app.fleet, &FleetState::positionShown, this, [this](const GIS_CAR_PIN& pin) {
        if (!shown.isEmpty() && pin.gps.PUID.device() == shown)
            showVehicle(shown);
    });
    ReloadTexts();
}

void CDlgCarInfo::ReloadTexts()
{
    setWindowTitle(LoadText(1350));
    for (const auto& [label, text] : labels)
        label->setText(LoadText(text));
    fillList();
}

void CDlgCarInfo::ResetContent()
{
    close();
    SetVehicles({});
}

void CDlgCarInfo::SetVehicles(std::vector<VideoRequest> next)
{
    vehicles = std::move(next);
    fillList();
    showVehicle(vehicles.empty() ? DeviceId() : vehicles.front().PUID);
}

void CDlgCarInfo::fillList()
{
    const QSignalBlocker unchanged(list);
    list->clear();
    list->setVisible(vehicles.size() > 1);
    if (vehicles.size() < 2)
        return;
    QTreeWidgetItem* root = list->InsertBitmapItem(nullptr, LoadText(1350), u"carInfo.bmp"_s);
    QList<QTreeWidgetItem*> items;
    for (const VideoRequest& vehicle : vehicles) {
        items.append(new QTreeWidgetItem({vehicle.PUName}));
        items.last()->setToolTip(0, vehicle.PUName);
    }
    root->addChildren(items);
    root->setExpanded(true);
    list->setCurrentItem(items.first());
}

void CDlgCarInfo::showVehicle(const DeviceId& vehicle)
{
    shown = vehicle.device();
    const auto listed =
        std::ranges::find(vehicles, shown, [](const VideoRequest& v) { return v.PUID.device(); });
    title->setText(listed == vehicles.end() ? QString() : listed->PUName);
    const auto pin = app.fleet.GetCachedAddress(shown);
    address->setText(pin ? addressText(*pin) : QString());
    remark->setText(pin ? pin->base.remark : QString());
}
