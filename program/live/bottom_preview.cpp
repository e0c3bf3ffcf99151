#include "program/live/bottom_preview.h"

#include <QCursor>
#include <QHBoxLayout>
#include <QLabel>

#include "program/controls/png_button.h"
#include "program/controls/skin.h"
#include "program/controls/texts.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr int expandedHeight = 150, tabHeight = 20, stripHeight = 20;
constexpr int slideHeight = 130;
constexpr int nearness = 20; ///< pixels around the list
constexpr int mostTicksAway = 40;
} // namespace

CBottomPreview::CBottomPreview(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      child(new CBottomChildPreview(app)),
      strip(new QWidget),
      bell(new QLabel),
      bells(LoadSkinIcons(u"AlarmBell.png"_s, 18)),
      column(new QVBoxLayout(this))
{
    SetBkColor(Theme::bar);
    auto tabRow = new QHBoxLayout;
    tabRow->setSpacing(0);
    for (const int list : {CBottomChildPreview::Vehicles, CBottomChildPreview::Alarms,
                           CBottomChildPreview::Events, CBottomChildPreview::Locks}) {
        auto tab = new CPngButton;
        tab->SetPngImage(u"Tab_Alaram.png"_s);
        tab->SetCaptionStyle({12});
        connect(tab, &CPngButton::clicked, this, [this, list] { select(list); });
        tabRow->addWidget(tab);
        tabs.push_back(tab);
    }
    tabRow->addStretch();

    auto stripRow = new QHBoxLayout(strip);
    stripRow->setContentsMargins(8, 0, 8, 0);
    stripRow->addWidget(bell);
    stripRow->addStretch();
    strip->setFixedHeight(stripHeight);

    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addLayout(tabRow);
    column->addWidget(child, 1);
    column->addWidget(strip);

    connect(&sliding, &QTimer::timeout, this, &CBottomPreview::tick);
    tabs.front()->SetSelected(true);
    SetAlarm(false);
    setFixedHeight(expandedHeight);
    connect(&app, &CDunmarrowApp::settingsChanged, this, &CBottomPreview::followSettings);
    followSettings();
    ReloadTexts();
}

void CBottomPreview::ReloadTexts()
{
    const quint32 texts[] = {1393, 1394, 1395, 1120};
    for (size_t i = 0; i < tabs.size(); ++i)
        tabs[i]->setText(LoadText(texts[i]));
    tabs[CBottomChildPreview::Locks]->setVisible(app.settings.clientMode == ClientMode::Locks);
    child->ReloadTexts();
}

void CBottomPreview::ResetContent()
{
    SetAlarm(false);
    child->ResetContent();
}

void CBottomPreview::SetAlarm(bool alarm)
{
    bell->setPixmap(bells.value(alarm ? 0 : 1).pixmap(18));
}

void CBottomPreview::followSettings()
{
    if (app.settings.ShowBottom == expanded)
        return;
    FinishSlide();
    expanded = app.settings.ShowBottom;
    child->setVisible(expanded);
    strip->setVisible(expanded);
    setFixedHeight(expanded ? expandedHeight : tabHeight);
}

void CBottomPreview::select(int list)
{
    child->setCurrentIndex(list);
    for (size_t i = 0; i < tabs.size(); ++i)
        tabs[i]->SetSelected(int(i) == list);
    if (!expanded && slide == Slide::None) {
        child->setParent(parentWidget());
        child->setGeometry(x(), y(), width(), 0);
        child->raise();
        child->show();
        enter(Slide::Rising);
    }
}

void CBottomPreview::FinishSlide()
{
    if (slide == Slide::None)
        return;
    enter(Slide::None);
    child->hide();
    column->insertWidget(1, child, 1);
}

void CBottomPreview::enter(Slide next)
{
    slide = next;
    ticksAway = 0;
    if (slide == Slide::None)
        sliding.stop();
    else
        sliding.start(slide == Slide::Holding ? 10ms : 20ms);
}

void CBottomPreview::tick()
{
    constexpr int rise = 10, sink = 5;
    int height = child->height();
    switch (slide) {
    case Slide::None:
        return;
    case Slide::Rising:
        height = std::min(height + rise, slideHeight);
        if (height == slideHeight)
            enter(Slide::Holding);
        break;
    case Slide::Holding:
        ticksAway = isMouseNear() ? 0 : ticksAway + 1;
        if (ticksAway > mostTicksAway)
            enter(Slide::Sinking);
        return;
    case Slide::Sinking:
        if (isMouseNear()) {
            enter(Slide::Rising);
            return;
        }
        height -= sink;
        break;
    }
    if (height <= 0)
        FinishSlide();
    else
        child->setGeometry(x(), y() - height, width(), height);
}

bool CBottomPreview::isMouseNear() const
{
    return child->rect()
        .adjusted(-nearness, -nearness, nearness, nearness)
        .contains(child->mapFromGlobal(QCursor::pos()));
}
