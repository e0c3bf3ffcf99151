#include "program/live/left_preview.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QStackedWidget>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/views/device_search.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int paneWidth = 210;

CPngButton* makeTab(const QString& image)
{
    auto button = new CPngButton;
    button->SetPngImage(image);
    button->SetCaptionStyle({12});
    return button;
}
} // namespace

CLeftPreview::CLeftPreview(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      devices(new CDeviceTreeCtrl(app)),
      planTree(new CProjectTree(app)),
      stations(new CPetrolStationTree(app)),
      pages(new QStackedWidget),
      cameraPane(new CameraPane(app))
{
    SetBkColor(Theme::pane);
    setFixedWidth(paneWidth);

    QWidget* devicePage = makePage(new DeviceSearch(*devices), devices);
    pages->addWidget(planTree);
    QWidget* stationPage = makePage(new TreeSearch(stations->searched()), stations);
    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(makeTabs({{makeTab(u"BtList.png"_s), 196, devicePage},
                                {makeTab(u"BtGroup.png"_s), 1385, planTree},
                                {makeTab(u"BtGroup.png"_s), 1386, stationPage}}));
    column->addWidget(pages, 1);
    column->addWidget(cameraPane);
    choose(devicePage);
    ReloadTexts();
}

/// A tree with its search above it.
QWidget* CLeftPreview::makePage(TreeSearch* search, QWidget* tree)
{
    auto page = new QWidget;
    auto column = new QVBoxLayout(page);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(search);
    column->addWidget(tree, 1);
    pages->addWidget(page);
    searches.push_back(search);
    return page;
}

QWidget* CLeftPreview::makeTabs(const std::vector<Tab>& row)
{
    auto bar = new CCuDialog(nullptr, Place::Page);
    bar->SetBkColor(Theme::bar);
    auto layout = new QHBoxLayout(bar);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    for (const Tab& tab : row) {
        connect(tab.button, &CPngButton::clicked, this, [this, page = tab.page] { choose(page); });
        layout->addWidget(tab.button);
        tabs.push_back(tab);
    }
    layout->addStretch();
    return bar;
}

void CLeftPreview::choose(QWidget* page)
{
    pages->setCurrentWidget(page);
    for (const Tab& tab : tabs)
        tab.button->SetSelected(tab.page == page);
}

void CLeftPreview::ReloadTexts()
{
    constexpr quint32 ofLocks = 1386;
    for (const Tab& tab : tabs) {
        tab.button->setText(LoadText(tab.text));
        if (tab.text == ofLocks)
            tab.button->setVisible(app.settings.clientMode == ClientMode::Locks);
    }
    for (TreeSearch* search : searches)
        search->ReloadTexts();
    devices->ReloadTexts();
    planTree->ReloadTexts();
    stations->ReloadTexts();
}

void CLeftPreview::ResetContent()
{
    for (TreeSearch* search : searches)
        search->ResetContent();
    devices->ResetContent();
    choose(pages->widget(0));
}

bool CLeftPreview::PreTranslateMessage(QKeyEvent* key)
{
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    if (isEnter && std::ranges::none_of(searches, &TreeSearch::onEnter) && devices->hasFocus())
        devices->Open(devices->currentIndex());
    return CCuDialog::PreTranslateMessage(key);
}
