#include "program/devconfig/device_update.h"

#include <QComboBox>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QTreeView>
#include <QVBoxLayout>

#include "program/controls/empty_note.h"
#include "program/controls/sort_list.h"
#include "program/controls/texts.h"
#include "program/state/firmware_account.h"
#include "program/views/device_tree_view.h"

using namespace Qt::StringLiterals;

namespace {
/// Asks the firmware server what is in a folder.
std::function<FtpListing()> listing(const LoginRecord& login, const QString& folder)
{
    return [server = login.server, port = login.FtpPort, folder] {
        const FirmwareAccount account = ReadFirmwareAccount();
        return ListFtpFolder({server, port, account.user, account.password}, folder);
    };
}

/// The server's name for what is chosen; empty for the first entry, which asks to choose.
QString chosen(const QComboBox* box)
{
    return box->currentIndex() > 0 ? box->currentText() : QString();
}
} // namespace

CDeviceUpdate::CDeviceUpdate(CDunmarrowApp& app)
    : app(app),
      upgrades(app),
      tree(new DeviceTreeView(app, DeviceModel::Contents::DevicesToCheck)),
      firmwareGroup(new QGroupBox),
      folderLabel(new QLabel),
      folder(new QComboBox),
      fileLabel(new QLabel),
      file(new QComboBox),
      refreshButton(new QPushButton),
      startButton(new QPushButton),
      status(new QLabel),
      list(new QTreeView)
{
    Theme::setLook(startButton, Theme::Look::MainButton);
    Theme::setLook(status, Theme::Look::Error);
    status->setWordWrap(true);
    tree->setFixedWidth(260);
    for (QComboBox* box : {folder, file}) {
        box->addItem({});
        box->setMinimumContentsLength(20);
        box->setMinimumWidth(130); // where there is little room
    }
    list->setModel(&upgrades);
    emptyNote = new EmptyNote(list, u"Empty_Vehicle.png"_s);
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setAlternatingRowColors(true);
    list->setContextMenuPolicy(Qt::CustomContextMenu);

    auto choices = new QHBoxLayout(firmwareGroup);
    choices->addWidget(folderLabel);
    choices->addWidget(folder, 1);
    choices->addSpacing(12);
    choices->addWidget(fileLabel);
    choices->addWidget(file, 1);
    auto buttons = new QHBoxLayout;
    buttons->addWidget(status, 1);
    buttons->addWidget(refreshButton);
    buttons->addWidget(startButton);
    auto right = new QVBoxLayout;
    right->addWidget(firmwareGroup);
    right->addWidget(list, 1);
    right->addLayout(buttons);
    auto layout = new QHBoxLayout(this);
    layout->addWidget(tree);
    layout->addLayout(right, 1);

    connect(&tree->devices(), &DeviceModel::devicesChecked, this,
            [this](const std::vector<DeviceId>& devices, bool checked) {
                checked ? upgrades.add(devices) : upgrades.remove(devices);
            });
    // What is off line has no tick, but stays in the list: back again, it is ticked like before.
    const auto tick = [this](const DeviceId& device) {
        const QModelIndex item = tree->devices().find(device.channel(DeviceId::Node));
        if (upgrades.rowOf(device) >= 0 && item.data(Qt::CheckStateRole) == Qt::Unchecked)
            tree->devices().setData(item, Qt::Checked, Qt::CheckStateRole);
    };
    connect(&app.events, &EventDispatcher::deviceStateChanged, this,
            [tick](const std::vector<DEVICE_NODE>& nodes, bool onLine) {
                if (onLine && !nodes.empty())
                    tick(nodes.front().device.PUID);
            });
    connect(&app.deviceTree, &DeviceTree::loaded, this, [this, tick] {
        for (int row = 0; row < upgrades.rowCount({}); ++row)
            tick(upgrades.at(row).device.PUID);
    });
    connect(tree, &QTreeView::clicked, this, [this](const QModelIndex& item) {
        if (const int row = upgrades.rowOf(tree->devices().id(item)); row >= 0)
            list->setCurrentIndex(upgrades.index(row, 0));
    });
    connect(folder, &QComboBox::activated, this, [this] {
        fill(file, {}, false); // those of another folder
        listFiles();
    });
    connect(file, &QComboBox::activated, this, &CDeviceUpdate::choose);
    connect(refreshButton, &QPushButton::clicked, &upgrades, &UpgradeList::refresh);
    connect(startButton, &QPushButton::clicked, &upgrades, &UpgradeList::upgradeAll);
    connect(list, &QTreeView::customContextMenuRequested, this, &CDeviceUpdate::openRowMenu);
    const auto enable = [this] { startButton->setEnabled(upgrades.mayUpgradeAny()); };
    connect(&upgrades, &UpgradeList::rowsInserted, this, enable);
    connect(&upgrades, &UpgradeList::modelReset, this, enable);
    ReloadTexts();
}

void CDeviceUpdate::ReloadTexts()
{
    firmwareGroup->setTitle(LoadText(591));
    folderLabel->setText(LoadText(592));
    fileLabel->setText(LoadText(593));
    refreshButton->setText(LoadText(594));
    startButton->setText(LoadText(595));
    folder->setItemText(0, LoadText(588));
    file->setItemText(0, LoadText(589));
    emptyNote->setTexts(LoadText(2104), LoadText(2105));
    tree->ReloadTexts();
    upgrades.ReloadTexts();
    const std::vector<ListColumn> columns = readListColumns(LoadText(590));
    for (size_t i = 0; i < columns.size(); ++i)
        list->setColumnWidth(int(i), columns[i].width);
}

void CDeviceUpdate::ResetContent()
{
    upgrades.clear();
    tree->ResetContent();
    folders.cancel();
    fill(folder, {}, true);
    listFiles();
}

void CDeviceUpdate::showEvent(QShowEvent* event)
{
    SettingsPage::showEvent(event);
    upgrades.setShown(true);
    listFolders();
}

void CDeviceUpdate::hideEvent(QHideEvent* event)
{
    SettingsPage::hideEvent(event);
    upgrades.setShown(false);
}

void CDeviceUpdate::listFolders()
{
    folders.start(listing(app.login, u"Vx"_s), [this](const FtpListing& listing) {
        fill(folder, listing, true);
        if (listing.error.isEmpty())
            listFiles();
    });
}

void CDeviceUpdate::listFiles()
{
    choose();
    if (chosen(folder).isEmpty()) {
        files.cancel();
        fill(file, {}, false);
        return;
    }
    files.start(listing(app.login, "Vx/"_L1 + chosen(folder)), [this](const FtpListing& listing) {
        fill(file, listing, false);
        choose();
    });
}

void CDeviceUpdate::fill(QComboBox* box, const FtpListing& listing, bool folders)
{
    status->setText(listing.error.isEmpty() ? QString() : LoadText(2103) + listing.error);
    if (!listing.error.isEmpty())
        return;
    const QString before = chosen(box);
    while (box->count() > 1)
        box->removeItem(1);
    for (const FtpEntry& entry : listing.entries) {
        if (entry.isFolder == folders)
            box->addItem(entry.name);
    }
    box->setCurrentIndex(before.isEmpty() ? 0 : std::max(0, box->findText(before)));
}

void CDeviceUpdate::choose()
{
    upgrades.choose({chosen(folder), chosen(file)});
}

void CDeviceUpdate::openRowMenu(const QPoint& position)
{
    const QPersistentModelIndex index = list->indexAt(position);
    if (!index.isValid())
        return;
    QMenu menu(this);
    const UpgradeDeviceStatus& row = upgrades.at(index.row());
    const bool isMeant = !upgrades.isOther(index.row()) && row.device.State && row.mayUpgrade();
    QAction* start = menu.addAction(LoadText(603));
    QAction* cancel = menu.addAction(LoadText(604));
    start->setEnabled(isMeant);
    cancel->setEnabled(isMeant && row.mayCancel());
    const QAction* choice = menu.exec(list->viewport()->mapToGlobal(position));
    if (!choice || !index.isValid()) // the row may be gone by now
        return;
    choice == start ? upgrades.upgrade(index.row()) : upgrades.cancel(index.row());
}
