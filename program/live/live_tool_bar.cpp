#include "program/live/live_tool_bar.h"

#include <QHBoxLayout>
#include <QMenu>
#include <QSlider>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/views/split_chooser.h"

using namespace Qt::StringLiterals;

CToolbarPreview::CToolbarPreview(CDunmarrowApp& app, CMngPreview& grid)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      grid(grid),
      volume(new QSlider(Qt::Horizontal)),
      splitChooser(new CSplitDlg(this)),
      shown(&grid)
{
    SetBkColor(Theme::bar);
    setFixedHeight(38);
    const std::array<QString, Buttons> images{u"PreviewBar_Screen.png"_s,     u"PreviewBar_RealTime.png"_s,
                                              u"PreviewBar_Title.png"_s,      u"PreviewBar_RealSize.png"_s,
                                              u"PreviewBar_PrePage.png"_s,    u"PreviewBar_NextPage.png"_s,
                                              u"PreviewBar_FullScreen.png"_s, u"PreviewBar_ScreenPtz.png"_s,
                                              u"PlayBack_Sound.png"_s,        u"PreviewBar_Down.png"_s};
    for (size_t i = 0; i < Buttons; ++i) {
        buttons[i] = new CPngButton;
        buttons[i]->SetPngImage(images[i]);
    }
    volume->setRange(0, 100);
    volume->setValue(100);
    volume->setFixedWidth(92);

    auto layout = new QHBoxLayout(this);
    layout->setContentsMargins(10, 0, 10, 0);
    layout->setSpacing(4);
    for (const Button button :
         {Split, Buffer, Titles, ActualSize, PreviousPage, FollowingPage, FullScreen, ScreenPtz}) {
        if (button == Titles || button == PreviousPage || button == FullScreen)
            separators.emplace_back(addSeparator(layout), button);
        layout->addWidget(buttons[button]);
    }
    layout->addStretch();
    layout->addWidget(buttons[Sound]);
    layout->addWidget(volume);
    layout->addSpacing(16);
    layout->addWidget(buttons[Collapse]);

    const auto onClick = [this](Button button, auto command) {
        connect(buttons[button], &CPngButton::clicked, this, command);
    };
    onClick(Split, [this] { splitChooser->showAt(buttons[Split], shown->split()); });
    onClick(Buffer, &CToolbarPreview::showBufferMenu);
    onClick(Titles, [this] { toggle(&SysConfig::ShowCaption); });
    onClick(ActualSize, [this] { toggle(&SysConfig::RealSize); });
    onClick(PreviousPage, [this] { shown->PrevPage(); });
    onClick(FollowingPage, [this] { shown->NextPage(); });
    onClick(FullScreen, &CToolbarPreview::toggleFullScreen);
    onClick(ScreenPtz, [this] {
        this->grid.SetScreenPtz(!this->grid.isScreenPtz());
        updateButtons();
    });
    onClick(Sound, &CToolbarPreview::toggleSound);
    onClick(Collapse, [this] { toggle(&SysConfig::ShowBottom); });
    connect(volume, &QSlider::valueChanged, this, &VxPlaySetPlayVolume);
    connect(splitChooser, &CSplitDlg::chosen, this,
            [this](int count, int variant) { shown->SetSplit(count, variant); });
    addGrid(grid);
    connect(&app, &CDunmarrowApp::settingsChanged, this, &CToolbarPreview::updateButtons);
    ReloadTexts();
}

QWidget* CToolbarPreview::addSeparator(QHBoxLayout* layout)
{
    auto line = new QWidget;
    line->setFixedSize(1, 20);
    line->setAutoFillBackground(true);
    line->setPalette(QColor(Theme::line));
    auto separator = new QWidget;
    auto margins = new QHBoxLayout(separator);
    margins->setContentsMargins(8, 0, 8, 0);
    margins->addWidget(line);
    layout->addWidget(separator);
    return separator;
}

void CToolbarPreview::addGrid(WindowGrid& windows)
{
    connect(&windows, &WindowGrid::toggleTitles, this, [this] { toggle(&SysConfig::ShowCaption); });
    connect(&windows, &WindowGrid::toggleFullScreen, this, &CToolbarPreview::toggleFullScreen);
    connect(&windows, &WindowGrid::selectionChanged, this, &CToolbarPreview::updateButtons);
    connect(&windows, &WindowGrid::layoutChanged, this, &CToolbarPreview::updateButtons);
}

void CToolbarPreview::Serve(WindowGrid* windows, bool isSplit)
{
    shown = windows;
    canSplit = windows && isSplit;
    splitChooser->hide();
    updateButtons();
}

void CToolbarPreview::ReloadTexts()
{
    updateButtons();
}

void CToolbarPreview::updateButtons()
{
    const SysConfig& settings = app.settings;
    const bool isLive = shown == &grid;
    const bool hasSound = isLive && grid.GetSelectedWindow()->GetVideoRequest().may(DeviceRight::Sound);
    std::array<bool, Buttons> visible;
    visible.fill(true);
    visible[Buffer] = visible[ActualSize] = visible[ScreenPtz] = isLive;
    visible[Split] = visible[PreviousPage] = visible[FollowingPage] = canSplit;
    visible[Titles] = shown;
    visible[Sound] = hasSound;
    for (size_t i = 0; i < Buttons; ++i)
        buttons[i]->setVisible(visible[i]);
    volume->setVisible(hasSound);
    // Each group of buttons is set apart from those before it, if there are any of both.
    for (size_t i = 0; i < separators.size(); ++i) {
        const auto [separator, first] = separators[i];
        const auto group = visible.begin() + first;
        const auto end = visible.begin() + (i + 1 < separators.size() ? separators[i + 1].second : Sound);
        separator->setVisible(std::find(visible.begin(), group, true) != group &&
                              std::find(group, end, true) != end);
    }
    buttons[PreviousPage]->setEnabled(shown && shown->page() > 0);
    buttons[FollowingPage]->setEnabled(shown && shown->page() < shown->pages() - 1);
    buttons[Titles]->SetSelected(settings.ShowCaption);
    buttons[ActualSize]->SetSelected(settings.RealSize);
    buttons[ScreenPtz]->SetSelected(grid.isScreenPtz());
    buttons[Sound]->SetSelected(grid.IsSoundEnabled());
    buttons[Collapse]->SetSelected(!settings.ShowBottom);

    const std::array<quint32, Buttons> tips{134,
                                            133,
                                            quint32(settings.ShowCaption ? 130 : 129),
                                            quint32(settings.RealSize ? 132 : 131),
                                            135,
                                            136,
                                            137,
                                            quint32(grid.isScreenPtz() ? 128 : 127),
                                            quint32(grid.IsSoundEnabled() ? 269 : 1409),
                                            quint32(settings.ShowBottom ? 272 : 271)};
    for (size_t i = 0; i < Buttons; ++i)
        buttons[i]->setToolTip(LoadText(tips[i]));
}

void CToolbarPreview::toggle(bool SysConfig::*setting)
{
    app.settings.*setting = !(app.settings.*setting);
    emit app.settingsChanged();
}

void CToolbarPreview::toggleSound()
{
    grid.SetSoundSwitch(!grid.IsSoundEnabled());
    updateButtons();
}

void CToolbarPreview::showBufferMenu()
{
    CDlgPreview* window = grid.GetSelectedWindow();
    QMenu menu;
    for (int choice = 0; choice < CDlgPreview::Cushions; ++choice) {
        QAction* action = menu.addAction(LoadText(quint32(138 + choice)), window,
                                         [window, choice] { window->SetCushion(choice); });
        action->setCheckable(true);
        action->setChecked(choice == window->cushion());
    }
    const CPngButton* button = buttons[Buffer];
    menu.exec(button->mapToGlobal(QPoint(button->width() + 2, 0)));
}
