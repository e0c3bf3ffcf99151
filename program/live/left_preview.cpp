#include "program/live/left_preview.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QStandardItemModel>

#include "program/controls/png_button.h"
#include "program/controls/statics.h"
#include "program/controls/texts.h"
#include "program/live/ptz_dlg.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int paneWidth = 210;
constexpr int mostMatches = 200;
} // namespace

CLeftPreview::CLeftPreview(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      searchText(new QLineEdit),
      searchButton(new CPngButton),
      nothingFound(new CColorStatic),
      matches(new QCompleter(new QStandardItemModel(this), this)),
      devices(new CDeviceTreeCtrl(app))
{
    SetBkColor(Theme::pane);
    setFixedWidth(paneWidth);

    searchButton->SetPngImage(u"BtSerach.png"_s);
    Theme::setLook(nothingFound, Theme::Look::Error);
    nothingFound->SetBkColor(Theme::well);
    nothingFound->setContentsMargins(8, 4, 8, 4);
    nothingFound->hide();
    auto searchRow = new QHBoxLayout;
    searchRow->setContentsMargins(6, 6, 6, 6);
    searchRow->setSpacing(4);
    searchRow->addWidget(searchText);
    searchRow->addWidget(searchButton);

    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(makeTabs({{"BtList.png", 196}, {"BtGroup.png", 1385}, {"BtGroup.png", 1386}}));
    column->addLayout(searchRow);
    column->addWidget(nothingFound);
    column->addWidget(devices, 1);
    column->addWidget(makeTabs({{"Tab_Ptz.png", 755}, {"Tab_Preset.png", 178}, {"Tab_Video.png", 1387}}));
    column->addWidget(new CPtzDlg);

    matches->setWidget(searchText);
    matches->setCompletionMode(QCompleter::UnfilteredPopupCompletion);
    connect(matches, qOverload<const QModelIndex&>(&QCompleter::activated), this,
            [this](const QModelIndex& match) {
                devices->select(DeviceId(match.data(Qt::UserRole).toString()));
                devices->setFocus();
            });
    connect(searchButton, &CPngButton::clicked, this, &CLeftPreview::OnBnClickedSearch);
    connect(searchText, &QLineEdit::textChanged, nothingFound, &QWidget::hide);
    // Otherwise Enter would choose one of the matches of the text before.
    connect(searchText, &QLineEdit::textEdited, matches->popup(), &QWidget::hide);
    ReloadTexts();
}

/// A row of tabs, of which only the first can be chosen so far.
QWidget* CLeftPreview::makeTabs(std::initializer_list<std::pair<const char*, quint32>> descriptions)
{
    auto row = new CCuDialog(nullptr, Place::Page);
    row->SetBkColor(Theme::bar);
    auto layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    for (const auto& [image, text] : descriptions) {
        auto button = new CPngButton;
        button->SetPngImage(QString::fromLatin1(image));
        button->SetCaptionStyle({12});
        const bool isFirst = layout->isEmpty();
        button->SetSelected(isFirst);
        button->setEnabled(isFirst);
        layout->addWidget(button);
        tabs.push_back({button, text});
    }
    layout->addStretch();
    return row;
}

void CLeftPreview::ReloadTexts()
{
    constexpr quint32 stations = 1386;
    for (const Tab& tab : tabs) {
        tab.button->setText(LoadText(tab.text));
        if (tab.text == stations)
            tab.button->setVisible(app.settings.clientMode == ClientMode::Locks);
    }
    searchText->setPlaceholderText(LoadText(1392));
    searchButton->setToolTip(LoadText(260));
    nothingFound->setText(LoadText(1410));
    devices->ReloadTexts();
}

void CLeftPreview::ResetContent()
{
    searchText->clear();
    nothingFound->hide();
    static_cast<QStandardItemModel*>(matches->model())->clear();
    devices->ResetContent();
}

bool CLeftPreview::PreTranslateMessage(QKeyEvent* key)
{
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    if (isEnter && searchText->hasFocus())
        OnBnClickedSearch();
    else if (isEnter && devices->hasFocus())
        emit devices->activated(devices->currentIndex());
    return CCuDialog::PreTranslateMessage(key);
}

void CLeftPreview::OnBnClickedSearch()
{
    const QString text = searchText->text().trimmed();
    if (text.isEmpty())
        return;
    DeviceModel& model = devices->devices();
    const QModelIndexList found = model.search(text, mostMatches);
    nothingFound->setVisible(found.isEmpty());
    if (found.isEmpty())
        return;
    devices->setCurrentIndex(found.first());
    if (found.size() == 1)
        return;

    auto list = static_cast<QStandardItemModel*>(matches->model());
    list->clear();
    for (const QModelIndex& index : found) {
        const auto node = model.node(index);
        const bool isChannel = node && node->kind == DeviceNodeKind::Channel;
        auto item = new QStandardItem(isChannel ? node->device.PUName + u' ' + node->device.GUName
                                                : index.data().toString());
        item->setData(model.id(index).text(), Qt::UserRole);
        list->appendRow(item);
    }
    matches->complete();
}
