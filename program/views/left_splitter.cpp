#include "program/views/left_splitter.h"

#include <QVBoxLayout>

#include "program/controls/png_button.h"

using namespace Qt::StringLiterals;

CDlgLeftSplliter::CDlgLeftSplliter(QWidget* pane)
    : CCuDialog(nullptr, Place::Page), pane(pane), button(new CPngButton)
{
    SetBkColor(Theme::bar);
    setFixedWidth(8);
    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(button, 0, Qt::AlignVCenter);
    connect(button, &CPngButton::clicked, this, [this] { showPane(!isPaneShown); });
    button->SetPngImage(u"Btn_Border_L.bmp"_s);
}

void CDlgLeftSplliter::showPane(bool show)
{
    isPaneShown = show;
    pane->setVisible(show);
    button->SetPngImage(show ? u"Btn_Border_L.bmp"_s : u"Btn_Border_R.bmp"_s);
}

void CDlgLeftSplliter::SetFullView(bool full)
{
    pane->setVisible(!full && isPaneShown);
    setVisible(!full);
}
