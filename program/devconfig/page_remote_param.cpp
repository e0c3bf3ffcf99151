#include "program/devconfig/page_remote_param.h"

#include <QLabel>
#include <QPushButton>

#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

CPageRemoteParam::CPageRemoteParam(QWidget* parent)
    : SettingsWindow(parent), status(new QLabel), query(new QPushButton), set(new QPushButton)
{
    resize(1210, 660);
    Theme::setLook(set, Theme::Look::MainButton);
    status->setWordWrap(true);
    auto foot = new QHBoxLayout;
    foot->addWidget(status, 1);
    foot->addWidget(query);
    foot->addWidget(set);
    addFoot(foot);

    connect(query, &QPushButton::clicked, this, [this] { page()->read(); });
    connect(set, &QPushButton::clicked, this, [this] { page()->save(); });
    connect(this, &SettingsWindow::pageChanged, this, &CPageRemoteParam::showState);
    ReloadTexts();
}

void CPageRemoteParam::addPage(quint32 group, DevicePage* page)
{
    SettingsWindow::addPage(group, page->title(), page);
    connect(page, &DevicePage::stateChanged, this, &CPageRemoteParam::showState);
}

void CPageRemoteParam::OpenDevice(const VideoRequest& device)
{
    if (isVisible()) {
        if (!mayLeave())
            return present();
        if (!isVisible())
            return; // the session ended during the question
    }
    leave();
    this->device = device;
    for (SettingsPage* page : pages())
        static_cast<DevicePage*>(page)->setDevice(device);
    showTitle();
    SelectPage(start);
    present();
    showChosen();
}

void CPageRemoteParam::showTitle()
{
    setWindowTitle(u"%1(%2)"_s.arg(LoadText(733), device.PUName));
}

void CPageRemoteParam::showState()
{
    const DevicePage* shown = page();
    if (!shown)
        return;
    status->setText(shown->status());
    Theme::setLook(status, shown->hasFailed() ? Theme::Look::Error : Theme::Look::Status);
    query->setEnabled(shown->canRead());
    set->setVisible(shown->isForSetting());
    set->setEnabled(shown->canSet());
}

void CPageRemoteParam::ReloadTexts()
{
    SettingsWindow::ReloadTexts();
    showTitle();
    query->setText(LoadText(734));
    set->setText(LoadText(735));
    showState();
}
