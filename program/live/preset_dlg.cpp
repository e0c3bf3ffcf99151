#include "program/live/preset_dlg.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"

CPresetDlg::CPresetDlg(CDunmarrowApp& app, std::function<int()> speed)
    : CCuDialog(nullptr, Place::Page), app(app), speed(std::move(speed)), grid(new QGridLayout(this))
{
    SetBkColor(Theme::pane);
    grid->setContentsMargins(8, 14, 4, 14);
    grid->setHorizontalSpacing(2);
    grid->setColumnStretch(1, 1);
    addRow(178, 255, "%03d",
           {{"Preset_BtnCall.png", 173, "ControlPTZ", "GOTO_PRESET"},
            {"Preset_BtnAdd.png", 174, "SetPresetPTZ", ""},
            {"Preset_BtnDel.png", 175, "DelPresetPTZ", ""}});
    addRow(179, 1, "%d",
           {{"Preset_BtnCall.png", 176, "ControlPTZ", "CRUISE_START"},
            {"Preset_BtnStop.png", 177, "ControlPTZ", "CRUISE_STOP"}});
    addRow(180, 8, "%d",
           {{"Preset_BtnCall.png", 181, "ControlPTZ", "AUXILIART_OPEN"},
            {"Preset_BtnStop.png", 182, "ControlPTZ", "AUXILIART_CLOSE"}});
    ShowCamera({});
    ReloadTexts();
}

void CPresetDlg::addRow(quint32 name, int numbers, const char* format, const std::vector<Command>& commands)
{
    const int row = grid->rowCount();
    auto label = new QLabel;
    Theme::setLook(label, Theme::Look::Note);
    label->setContentsMargins(0, 0, 6, 0);
    names.emplace_back(label, name);
    grid->addWidget(label, row, 0);
    auto choice = new QComboBox;
    for (int number = 1; number <= numbers; ++number)
        choice->addItem(QString::asprintf(format, number));
    grid->addWidget(choice, row, 1);
    for (const Command& command : commands) {
        auto button = new CPngButton;
        button->SetPngImage(QString::fromLatin1(command.image));
        grid->addWidget(button, row, 2 + int(&command - commands.data()));
        buttons.emplace_back(button, command.tip);
        connect(button, &CPngButton::clicked, this,
                [this, choice, operation = QString::fromLatin1(command.operation),
                 cmd = QString::fromLatin1(command.cmd)] {
                    app.cameras.send(
                        {camera, operation, speed(), cmd, QString::number(choice->currentIndex() + 1)});
                });
    }
}

void CPresetDlg::ShowCamera(const VideoRequest& channel)
{
    camera = channel;
    for (QWidget* control : findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
        control->setEnabled(CameraControl::isMovable(camera));
}

void CPresetDlg::ReloadTexts()
{
    for (const auto& [label, text] : names)
        label->setText(LoadText(text));
    for (const auto& [button, text] : buttons)
        button->setToolTip(LoadText(text));
}
