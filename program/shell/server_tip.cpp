#include "program/shell/server_tip.h"

#include <QHBoxLayout>
#include <QLabel>

#include "program/controls/texts.h"
#include "program/views/popup_window.h"

using namespace std::chrono_literals;

CDlgServerTip::CDlgServerTip(CDunmarrowApp& app, QWidget* parent) : CCuDialog(parent), message(new QLabel)
{
    setAttribute(Qt::WA_ShowWithoutActivating); // the operator may be typing
    Theme::setLook(message, Theme::Look::Error);
    auto layout = new QHBoxLayout(this);
    layout->setContentsMargins(20, 30, 20, 30);
    layout->addWidget(message);
    reading.setSingleShot(true);
    connect(&reading, &QTimer::timeout, this, [this, &app] {
        hide();
        app.LoadStations(true);
    });
    ReloadTexts();
}

void CDlgServerTip::ShowTip()
{
    adjustSize();
    move(parentWidget()->window()->geometry().center() - rect().center());
    showUnasked(*this);
    reading.start(1500ms);
}

void CDlgServerTip::ReloadTexts()
{
    setWindowTitle(LoadText(1209));
    message->setText(LoadText(55));
}

void CDlgServerTip::ResetContent()
{
    reading.stop();
    hide();
}
