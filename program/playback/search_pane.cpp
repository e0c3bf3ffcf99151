#include "program/playback/search_pane.h"

#include <QComboBox>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/views/device_search.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr int paneWidth = 210, labelWidth = 57;
}

SearchPane::SearchPane(CDunmarrowApp& app, DeviceModel::Contents contents)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      serverList(new QComboBox),
      devices(new DeviceTreeView(app, contents)),
      deviceSearch(new DeviceSearch(*devices)),
      tab(new CPngButton),
      upperForm(new QFormLayout),
      lowerForm(new QFormLayout),
      days(new CNewCalendarWnd),
      searchButton(new CPngButton),
      trouble(new QLabel),
      search(app.library)
{
    SetBkColor(Theme::pane);
    setFixedWidth(paneWidth);
    tab->SetPngImage(u"BtList.png"_s);
    tab->SetCaptionStyle({12});
    tab->SetSelected(true);
    auto tabs = new CCuDialog(nullptr, Place::Page);
    tabs->SetBkColor(Theme::bar);
    auto tabRow = new QHBoxLayout(tabs);
    tabRow->setContentsMargins(0, 0, 0, 0);
    tabRow->addWidget(tab);
    tabRow->addStretch();
    searchButton->SetPngImage(u"PlayBack_Search.png"_s);
    searchButton->SetCaptionStyle({13, Theme::strongText});
    for (QFormLayout* form : {upperForm, lowerForm}) {
        form->setContentsMargins(6, 6, 6, 6);
        form->setSpacing(4);
        form->setLabelAlignment(Qt::AlignRight | Qt::AlignVCenter);
        form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
    }

    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(tabs);
    column->addWidget(deviceSearch);
    column->addWidget(devices, 1);
    column->addLayout(upperForm);
    column->addWidget(days, 0, Qt::AlignHCenter);
    column->addLayout(lowerForm);
    column->addWidget(trouble);
    column->addWidget(searchButton, 0, Qt::AlignHCenter);
    column->addSpacing(8);

    Theme::setLook(trouble, Theme::Look::Error);
    trouble->setWordWrap(true);
    trouble->setContentsMargins(8, 0, 8, 6);
    trouble->hide();
    again.setInterval(10s);
    again.setSingleShot(true);

    connect(devices->selectionModel(), &QItemSelectionModel::currentChanged, this, [this] {
        opensNext = false;
        showTrouble(0);
        lookAgain();
    });
    connect(devices, &QTreeView::doubleClicked, this, &SearchPane::OpenSelected);
    devices->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(devices, &QWidget::customContextMenuRequested, this, &SearchPane::showMenu);
    connect(searchButton, &CPngButton::clicked, this, [this] {
        if (selected())
            OpenSelected();
        else
            emit nothingSelected();
    });
    connect(days, &CNewCalendarWnd::monthChanged, this, &SearchPane::scan);
    connect(serverList, &QComboBox::activated, this, &SearchPane::scan);
    connect(&again, &QTimer::timeout, this, [this] {
        if (isVisible())
            lookAgain();
        else
            again.start();
    });
}

void SearchPane::showMenu(QPoint place)
{
    const QPersistentModelIndex item = devices->indexAt(place);
    if (!devices->devices().hasChildren(item) || !item.isValid())
        return;
    QMenu menu(this);
    menu.addAction(LoadText(36), this, [this, item] { devices->expandRecursively(item); });
    menu.exec(devices->viewport()->mapToGlobal(place));
}

// --- What is recorded, and where ---

RecordPlace SearchPane::place() const
{
    const int chosen = serverList->currentIndex();
    return chosen >= 0 && !serversOf.isEmpty() ? RecordPlace(servers[size_t(chosen)]) : std::nullopt;
}

void SearchPane::lookAgain()
{
    const auto device = selected();
    again.stop(); // what is said stays until the answer
    if (device && usesStorage() && device->GUID != serversOf)
        findServers();
    else
        scan();
}

void SearchPane::findServers()
{
    search.cancel();
    serversOf = {};
    serverList->clear();
    days->ClearDayMarks();
    search.findServers(*selected(), [this, of = selected()->GUID](const RecordSearch::Servers& found) {
        if (!found)
            return showTrouble(277);
        if (found->empty())
            return showTrouble(1505);
        showTrouble(0);
        servers = found.value;
        serversOf = of;
        for (const VodServerEntry& server : servers)
            serverList->addItem(server.VodServerName);
        scan();
        if (std::exchange(opensNext, false))
            OpenSelected();
    });
}

void SearchPane::scan()
{
    days->ClearDayMarks();
    if (usesStorage() && !place())
        return;
    search.findDays(scannedChannels(), place(), scannedTypes(), days->month(),
                    [this](const RecordSearch::Days& found) {
                        showTrouble(scanFailure(found.result));
                        for (const QDate day : found.days)
                            days->SetDayMark(day);
                    });
}

/// The text's number; 0 for none. What failed is tried again after a while.
void SearchPane::showTrouble(quint32 text)
{
    trouble->setText(text ? LoadText(text) : QString());
    trouble->setVisible(text);
    if (text)
        again.start();
    else
        again.stop();
}

void SearchPane::OpenSelected()
{
    if (!selected())
        return;
    opensNext = usesStorage() && !place();
    if (opensNext)
        lookAgain();
    else
        emit wanted(*selected());
}

// --- The form ---

void SearchPane::addField(quint32 text, QWidget* field, Row row)
{
    auto label = new QLabel;
    label->setFixedWidth(labelWidth);
    label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    field->setMinimumWidth(1); // a long entry must not push the labels away
    fields.push_back({label, field, text});
    (row == Row::AboveCalendar ? upperForm : lowerForm)->addRow(label, field);
}

void SearchPane::showField(QWidget* field, bool show)
{
    field->setVisible(show);
    std::ranges::find(fields, field, &Field::field)->label->setVisible(show);
}

std::optional<VideoRequest> SearchPane::selected() const
{
    const auto node = devices->devices().node(devices->currentIndex());
    return node && node->kind >= DeviceNodeKind::Device ? std::optional(node->device) : std::nullopt;
}

void SearchPane::ReloadTexts()
{
    tab->setText(LoadText(196));
    searchButton->setText(LoadText(260));
    devices->ReloadTexts();
    deviceSearch->ReloadTexts();
    days->ReloadTexts();
    for (const Field& field : fields)
        field.label->setText(LoadText(field.text));
}

void SearchPane::ResetContent()
{
    deviceSearch->ResetContent();
    devices->devices().rebuild();
    search.cancel();
    serversOf = {};
    serverList->clear();
    opensNext = false;
    showTrouble(0);
    days->ClearDayMarks();
}

bool SearchPane::PreTranslateMessage(QKeyEvent* key)
{
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    if (isEnter && !deviceSearch->onEnter() && devices->hasFocus())
        OpenSelected();
    return CCuDialog::PreTranslateMessage(key);
}
