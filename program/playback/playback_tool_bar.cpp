#include "program/playback/playback_tool_bar.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QSlider>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

namespace {
/// From an eighth to eight times the usual speed; the usual one in the middle.
constexpr VxPlayMode modes[] = {VxPlayMode::Eighth,    VxPlayMode::Quarter, VxPlayMode::Half,
                                VxPlayMode::Normal,    VxPlayMode::Double,  VxPlayMode::Quadruple,
                                VxPlayMode::EightTimes};
constexpr int normal = 3;
} // namespace

CToolbarPlayBack::CToolbarPlayBack()
    : CCuDialog(nullptr, Place::Page),
      speed(new QSlider(Qt::Horizontal)),
      speedText(new QLabel),
      volume(new QSlider(Qt::Horizontal))
{
    SetBkColor(Theme::bar);
    setFixedHeight(38);
    const std::array<QString, Commands> images{
        u"PlayBack_Play.png"_s,   u"PlayBack_Pause.png"_s,   u"PlayBack_Stop.png"_s,
        u"PlayBack_RecCut.png"_s, u"PlayBack_Capture.png"_s, u"PlayBack_Down.png"_s,
        u"PlayBack_Max.png"_s,    u"GPS_Address.png"_s,      u"PlayBack_GPS.png"_s,
        u"Map_Edit.png"_s,        u"PlayBack_Sound.png"_s,   u"PlayBack_BtmDown.png"_s};
    for (size_t i = 0; i < Commands; ++i) {
        buttons[i] = new CPngButton;
        buttons[i]->SetPngImage(images[i]);
        connect(buttons[i], &CPngButton::clicked, this, [this, i] { emit pressed(Command(i)); });
    }
    speed->setRange(0, int(std::size(modes)) - 1);
    speed->setValue(normal);
    speed->setPageStep(1);
    speed->setFixedWidth(92);
    speedText->setFixedWidth(34);
    volume->setRange(0, 100);
    volume->setValue(100);
    volume->setFixedWidth(92);

    auto layout = new QHBoxLayout(this);
    layout->setContentsMargins(10, 0, 10, 0);
    layout->setSpacing(4);
    for (const Command command : {Play, Pause, Stop})
        layout->addWidget(buttons[command]);
    layout->addSpacing(12);
    layout->addWidget(speed);
    layout->addWidget(speedText);
    layout->addSpacing(12);
    for (const Command command : {Snapshot, Clip, Download, FullScreen, Addresses, Export, Colours})
        layout->addWidget(buttons[command]);
    layout->addStretch();
    layout->addWidget(buttons[Sound]);
    layout->addWidget(volume);
    layout->addSpacing(16);
    layout->addWidget(buttons[Collapse]);

    connect(speed, &QSlider::valueChanged, this, [this](int position) {
        showSpeed();
        emit modeChosen(modes[position]);
    });
    connect(volume, &QSlider::valueChanged, this, &VxPlaySetPlayVolume);
    EnableButtons(RecordGroup::State::Empty);
    ShowSoundControls(false);
    showSpeed();
    ReloadTexts();
}

void CToolbarPlayBack::ReloadTexts()
{
    const std::array<quint32, Commands> tips{686,
                                             687,
                                             688,
                                             690,
                                             691,
                                             692,
                                             694,
                                             693,
                                             701,
                                             328,
                                             quint32(isSoundOn ? 269 : 1409),
                                             quint32(isCollapsed ? 271 : 272)};
    for (size_t i = 0; i < Commands; ++i)
        buttons[i]->setToolTip(LoadText(tips[i]));
    speed->setToolTip(LoadText(1504));
}

void CToolbarPlayBack::EnableButtons(RecordGroup::State state, bool hasCamera)
{
    using State = RecordGroup::State;
    const bool isRunning = state == State::Playing || state == State::Paused;
    buttons[Play]->setEnabled(state == State::Ready || state == State::Paused);
    buttons[Pause]->setEnabled(state == State::Playing);
    buttons[Stop]->setEnabled(isRunning);
    for (const Command command : {Snapshot, Clip})
        buttons[command]->setEnabled(isRunning && hasCamera);
    buttons[Download]->setEnabled(state != State::Empty && hasCamera);
    speed->setEnabled(isRunning);
}

void CToolbarPlayBack::ShowTrackButtons(bool show, bool hasAddresses)
{
    buttons[Addresses]->setVisible(show && hasAddresses);
    buttons[Export]->setVisible(show);
    buttons[Colours]->setVisible(show);
}

void CToolbarPlayBack::SetPlayMode(VxPlayMode mode)
{
    const QSignalBlocker quiet(speed);
    speed->setValue(int(std::ranges::find(modes, mode) - std::begin(modes)));
    showSpeed();
}

void CToolbarPlayBack::showSpeed()
{
    const int power = speed->value() - normal;
    speedText->setText(power < 0 ? u"1/%1 ×"_s.arg(1 << -power) : u"%1 ×"_s.arg(1 << power));
}

void CToolbarPlayBack::SetSound(bool on)
{
    isSoundOn = on;
    buttons[Sound]->SetSelected(on);
    ReloadTexts();
}

void CToolbarPlayBack::ShowSoundControls(bool show)
{
    buttons[Sound]->setVisible(show);
    volume->setVisible(show);
}

void CToolbarPlayBack::SetClipping(bool on)
{
    buttons[Clip]->SetSelected(on);
}

void CToolbarPlayBack::SetCollapsed(bool collapsed)
{
    isCollapsed = collapsed;
    buttons[Collapse]->SetSelected(collapsed);
    ReloadTexts();
}
