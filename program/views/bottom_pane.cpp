#include "program/views/bottom_pane.h"

#include <QCursor>
#include <QHBoxLayout>
#include <QStackedWidget>

#include "program/controls/png_button.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr int tabHeight = 20;
constexpr int slideHeight = 130;
constexpr int nearness = 20; ///< pixels around the contents
constexpr int mostTicksAway = 40;
} // namespace

BottomPane::BottomPane(CDunmarrowApp& app, QStackedWidget* contents, int height)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      expandedHeight(height),
      contents(contents),
      tabRow(new QHBoxLayout),
      column(new QVBoxLayout(this))
{
    SetBkColor(Theme::bar);
    setFixedHeight(expandedHeight);
    tabRow->setSpacing(0);
    tabRow->addStretch();
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addLayout(tabRow);
    column->addWidget(contents, 1);
    connect(&sliding, &QTimer::timeout, this, &BottomPane::tick);
    connect(&app, &CDunmarrowApp::settingsChanged, this, &BottomPane::followSettings);
    followSettings();
}

CPngButton* BottomPane::addTab()
{
    const int number = int(tabs.size());
    auto tab = new CPngButton;
    tab->SetPngImage(u"Tab_Alaram.png"_s);
    tab->SetCaptionStyle({12});
    tab->SetSelected(tabs.empty());
    connect(tab, &CPngButton::clicked, this, [this, number] { select(number); });
    tabRow->insertWidget(number, tab);
    tabs.push_back(tab);
    return tab;
}

void BottomPane::addStrip(QWidget* added)
{
    strip = added;
    strip->setVisible(expanded);
    column->addWidget(strip);
}

void BottomPane::followSettings()
{
    if (app.settings.ShowBottom == expanded)
        return;
    FinishSlide();
    expanded = app.settings.ShowBottom;
    contents->setVisible(expanded);
    if (strip)
        strip->setVisible(expanded);
    setFixedHeight(expanded ? expandedHeight : tabHeight);
}

void BottomPane::select(int chosen)
{
    contents->setCurrentIndex(chosen);
    for (size_t i = 0; i < tabs.size(); ++i)
        tabs[i]->SetSelected(int(i) == chosen);
    if (!expanded && slide == Slide::None) {
        contents->setParent(parentWidget());
        contents->setGeometry(x(), y(), width(), 0);
        contents->raise();
        contents->show();
        enter(Slide::Rising);
    }
}

void BottomPane::FinishSlide()
{
    if (slide == Slide::None)
        return;
    enter(Slide::None);
    contents->hide();
    column->insertWidget(1, contents, 1);
}

void BottomPane::enter(Slide next)
{
    slide = next;
    ticksAway = 0;
    if (slide == Slide::None)
        sliding.stop();
    else
        sliding.start(slide == Slide::Holding ? 10ms : 20ms);
}

void BottomPane::tick()
{
    constexpr int rise = 10, sink = 5;
    int height = contents->height();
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
        contents->setGeometry(x(), y() - height, width(), height);
}

bool BottomPane::isMouseNear() const
{
    return contents->rect()
        .adjusted(-nearness, -nearness, nearness, nearness)
        .contains(contents->mapFromGlobal(QCursor::pos()));
}
