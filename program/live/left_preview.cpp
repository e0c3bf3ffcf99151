#include "program/live/left_preview.h"

#include <QHBoxLayout>
#include <QKeyEvent>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/views/device_search.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int paneWidth = 210;
} // namespace

CLeftPreview::CLeftPreview(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      devices(new CDeviceTreeCtrl(app)),
      search(new DeviceSearch(*devices)),
      planTree(new CProjectTree(app)),
      cameraPane(new CameraPane(app))
{
    SetBkColor(Theme::pane);
    setFixedWidth(paneWidth);

    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(makeTabs({{"BtList.png", 196}, {"BtGroup.png", 1385}, {"BtGroup.png", 1386}}));
    column->addWidget(search);
    column->addWidget(devices, 1);
    column->addWidget(planTree, 1);
    column->addWidget(cameraPane);
    connect(tabs[0].button, &CPngButton::clicked, this, [this] { choose(devices); });
    connect(tabs[1].button, &CPngButton::clicked, this, [this] { choose(planTree); });
    choose(devices);
    ReloadTexts();
}

void CLeftPreview::choose(QWidget* tree)
{
    devices->setVisible(tree == devices);
    search->setVisible(tree == devices);
    planTree->setVisible(tree == planTree);
    tabs[0].button->SetSelected(tree == devices);
    tabs[1].button->SetSelected(tree == planTree);
}

/// A row of tabs; the last one is still to come.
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
        button->setEnabled(tabs.size() < 2);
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
    search->ReloadTexts();
    devices->ReloadTexts();
    planTree->ReloadTexts();
}

void CLeftPreview::ResetContent()
{
    search->ResetContent();
    devices->ResetContent();
    choose(devices);
}

bool CLeftPreview::PreTranslateMessage(QKeyEvent* key)
{
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    if (isEnter && !search->onEnter() && devices->hasFocus())
        devices->Open(devices->currentIndex());
    return CCuDialog::PreTranslateMessage(key);
}
