/*
 * Gives the administration window its starting size and renews its title along with the inherited
 * texts.
 */
#include "program/alarmlog/page_local_param.h"

#include "program/controls/texts.h"

CPageLocalParam::CPageLocalParam(QWidget* parent) : SettingsWindow(parent)
{
    resize(1180, 720);
    ReloadTexts();
}

void CPageLocalParam::ReloadTexts()
{
    SettingsWindow::ReloadTexts();
    setWindowTitle(LoadText(484));
}
