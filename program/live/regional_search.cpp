#include "program/live/regional_search.h"

#include <QKeyEvent>
#include <QPushButton>
#include <QTabBar>
#include <QVBoxLayout>

#include "program/controls/texts.h"

CDlgSMSAndRegionalSearchVehicles::CDlgSMSAndRegionalSearchVehicles(CDunmarrowApp& app,
                                                                   const VehicleList& rows, Mode mode,
                                                                   QWidget* parent)
    : PopupWindow(parent), app(app), mode(mode), message(new CDlgSMS(app))
{
    auto layout = new QVBoxLayout(this);
    if (mode == Mode::Search) {
        resize(880, 680);
        tabs = new QTabBar;
        tabs->setExpanding(false);
        tabs->setUsesScrollButtons(false);
        tabs->addTab({});
        tabs->addTab({});
        exportButton = new QPushButton;
        found = new CDlgRegionalSearchVehicles(app, CDlgRegionalSearchVehicles::Ticks::OnLine);
        locks = new CCarControl(app, rows, this, Place::Page);
        auto top = new QHBoxLayout;
        top->addWidget(tabs);
        top->addStretch();
        top->addWidget(exportButton);
        layout->addLayout(top);
        layout->addWidget(found, 3);
        layout->addWidget(locks, 1);
        connect(tabs, &QTabBar::currentChanged, this, &CDlgSMSAndRegionalSearchVehicles::showTab);
        connect(exportButton, &QPushButton::clicked, found, &CDlgRegionalSearchVehicles::ExportList);
        connect(found, &CCheckListCtrl::checksChanged, this,
                [this] { message->SetTargetVehicles(found->targets()); });
        connect(locks, &CCarControl::checksChanged, this,
                [this] { message->SetTargetVehicles(locks->vehicles().targets()); });
    } else {
        resize(620, 400);
    }
    layout->addWidget(message, 2);
    ReloadTexts();
}

void CDlgSMSAndRegionalSearchVehicles::ReloadTexts()
{
    message->ReloadTexts();
    if (mode == Mode::Message) {
        setWindowTitle(LoadText(isGroup ? 252 : 249));
        return;
    }
    tabs->setTabText(0, LoadText(1069));
    tabs->setTabText(1, LoadText(1282));
    tabs->setVisible(app.settings.clientMode == ClientMode::Locks);
    exportButton->setText(LoadText(701));
    found->ReloadTexts();
    showTab(tabs->currentIndex());
}

void CDlgSMSAndRegionalSearchVehicles::ResetContent()
{
    close();
    message->ResetContent();
    if (mode == Mode::Search) {
        found->clear();
        tabs->setCurrentIndex(0);
    }
}

/// Results that come while it is closed are there when it is opened.
void CDlgSMSAndRegionalSearchVehicles::closeEvent(QCloseEvent* event)
{
    if (isVisible()) {
        message->forgetResult();
        message->putAside();
    }
    PopupWindow::closeEvent(event);
}

/// In the message Enter begins a new line.
bool CDlgSMSAndRegionalSearchVehicles::PreTranslateMessage(QKeyEvent* key)
{
    return CCuDialog::PreTranslateMessage(key) && (key->key() == Qt::Key_Escape || !message->isWriting());
}

// --- Messages ---

void CDlgSMSAndRegionalSearchVehicles::SetTargetVehicle(const VideoRequest& vehicle)
{
    isGroup = false;
    beginMessage({vehicle});
    ReloadTexts();
}

void CDlgSMSAndRegionalSearchVehicles::SetTargetVehicles(const std::vector<VideoRequest>& vehicles)
{
    isGroup = true;
    beginMessage(vehicles);
    ReloadTexts();
}

/// What came of the last message says nothing about these vehicles.
void CDlgSMSAndRegionalSearchVehicles::beginMessage(const std::vector<VideoRequest>& vehicles)
{
    if (isVisible())
        message->forgetResult();
    message->writeTo(vehicles);
    message->beginWriting();
}

void CDlgSMSAndRegionalSearchVehicles::changeGroup(const std::vector<VideoRequest>& vehicles, bool join)
{
    if (!isGroup)
        return;
    std::unordered_set<DeviceId> changed;
    for (const VideoRequest& vehicle : vehicles)
        changed.insert(vehicle.PUID);
    std::vector<VideoRequest> group = message->targets();
    std::erase_if(group, [&changed](const VideoRequest& vehicle) { return changed.contains(vehicle.PUID); });
    if (join)
        group.insert(group.end(), vehicles.begin(), vehicles.end());
    message->SetTargetVehicles(std::move(group));
}

// --- Vehicles in an area of the map ---

void CDlgSMSAndRegionalSearchVehicles::showFound(const std::vector<VehicleList::SearchRow>& vehicles)
{
    found->clear();
    found->AddVehicleRows(vehicles);
    beginMessage(found->targets());

    locks->ClearVehicles();
    std::vector<VideoRequest> all;
    for (const VehicleList::SearchRow& row : vehicles) {
        if (const auto node = app.devices.GetDeviceNode(row.vehicle))
            all.push_back(node->device);
    }
    locks->LoadVehicles(all);
}

void CDlgSMSAndRegionalSearchVehicles::showTab(int tab)
{
    found->setVisible(tab == 0);
    message->setVisible(tab == 0);
    locks->setVisible(tab == 1);
    setWindowTitle(LoadText(tab == 0 ? 1069 : 1282));
}
