#include "program/shell/tool_bar.h"

#include <QHBoxLayout>
#include <QLabel>

#include "program/controls/png_button.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"
#include "support/base/files.h"

using namespace Qt::StringLiterals;

CToolBarDlg::CToolBarDlg() : CCuDialog(nullptr, Place::Page)
{
    SetBkColor(Theme::bar);
    setFixedHeight(40);
    auto layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 10, 0);
    layout->setSpacing(0);

    const std::pair<Command, QString> row[] = {{Logout, u"ToolBar_Logout.png"_s},
                                               {LivePage, u"ToolBar_Preview.png"_s},
                                               {Playback, u"ToolBar_PlayBack.png"_s},
                                               {Settings, u"ToolBar_Param.png"_s},
                                               {LockControl, u"ToolBar_LockVerify.png"_s},
                                               {FuelTheft, u"ToolBar_AnalyseHotOil.png"_s},
                                               {About, u"ToolBar_Help.png"_s}};
    for (const auto& [command, image] : row) {
        auto button = new CPngButton;
        button->SetPngImage(image);
        button->SetCaptionStyle({15, Theme::strongText, 38, Qt::AlignLeft | Qt::AlignVCenter});
        connect(button, &CPngButton::clicked, this, [this, command = command] { emit pressed(command); });
        layout->addWidget(button);
        buttons[command] = button;
    }
    // Over the icon: the bar has no room to spare on a small screen.
    waiting = new QLabel(buttons[LockControl]);
    waiting->setAttribute(Qt::WA_TransparentForMouseEvents);
    waiting->setStyleSheet(
        u"background: %1; color: white; border-radius: 3px; padding: 0 3px; font-size: 11px"_s.arg(
            QColor(Theme::accentFill).name()));
    waiting->hide();
    layout->addStretch();

    auto logo = new QLabel;
    logo->setPixmap(LoadSkinImage(Folders::data() + "/ToolBar_Logo.png"_L1));
    layout->addWidget(logo);
    ReloadTexts();
}

void CToolBarDlg::ReloadTexts()
{
    for (const auto& [command, button] : buttons) {
        constexpr int firstText = 47;
        button->setText(LoadText(quint32(firstText + command - LivePage)));
    }
}

void CToolBarDlg::SetWaitingVehicles(int count)
{
    constexpr int iconEnd = 38;
    waiting->setText(QString::number(count));
    waiting->adjustSize();
    waiting->move(iconEnd - waiting->width(), 2);
    waiting->setVisible(count > 0);
}
