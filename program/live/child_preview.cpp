#include "program/live/child_preview.h"

#include <QSplitter>
#include <QVBoxLayout>

#include "program/controls/texts.h"
#include "program/views/top_title.h"

namespace {
/// Of the width, beside each other.
constexpr int windowShare = 4, mapShare = 3;
} // namespace

CChildPreview::CChildPreview(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page),
      title(new CTopTitleDlg(CPage::Live)),
      area(new QSplitter),
      windows(new CMngPreview(app)),
      pictures(new CMngPicture(app)),
      mapPane(new CDlgMngMapPreview(app)),
      tracking(new CMapTrackDlg(app)),
      toolBar(new CToolbarPreview(app, *windows))
{
    constexpr int leastWidth = 10;
    for (QWidget* part : std::initializer_list<QWidget*>{windows, pictures, mapPane, tracking}) {
        part->setMinimumWidth(leastWidth);
        area->addWidget(part);
        area->setStretchFactor(area->indexOf(part), part == mapPane ? mapShare : windowShare);
    }
    area->setHandleWidth(4);
    area->setChildrenCollapsible(false);

    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(title);
    column->addWidget(area, 1);
    column->addWidget(toolBar);

    connect(title, &CTopTitleDlg::modeChosen, this, [this](int mode) { SetLayout(Layout(mode)); });
    connect(windows, &CMngPreview::toggleFullScreen, this, &CChildPreview::toggleFullScreen);
    connect(toolBar, &CToolbarPreview::toggleFullScreen, this, &CChildPreview::toggleFullScreen);
    toolBar->addGrid(*pictures);
    toolBar->addGrid(*tracking);
    SetLayout(Layout::Map);
    ReloadTexts();
}

void CChildPreview::ReloadTexts()
{
    title->SetTitle(LoadText(652));
}

void CChildPreview::SetLayout(Layout next)
{
    layout = next;
    windows->setVisible(showsVideo());
    pictures->setVisible(showsPictures());
    mapPane->setVisible(layout == Layout::Map || layout == Layout::VideoAndMap ||
                        layout == Layout::PicturesAndMap);
    tracking->setVisible(layout == Layout::Tracking);
    const int windowWidth = area->width() * windowShare / (windowShare + mapShare);
    const int mapWidth = area->width() - windowWidth - area->handleWidth();
    QList<int> widths;
    for (int i = 0; i < area->count(); ++i)
        widths.append(area->widget(i) == mapPane ? mapWidth : windowWidth);
    area->refresh(); // else it doesn't know yet which handles are shown
    area->setSizes(widths);
    OnShowPage(isShown);
    title->SetMode(int(layout));
    if (showsVideo())
        toolBar->Serve(windows);
    else if (layout == Layout::Tracking)
        toolBar->Serve(tracking, false);
    else
        toolBar->Serve(showsPictures() ? pictures : nullptr);
}

void CChildPreview::ShowWindows()
{
    if (!showsVideo() && !showsPictures())
        SetLayout(Layout::VideoAndMap);
}

void CChildPreview::ShowPictures()
{
    if (!showsPictures())
        SetLayout(Layout::PicturesAndMap);
}

void CChildPreview::EndAlarm(const DeviceId& vehicle)
{
    mapPane->EndAlarm(vehicle);
    tracking->EndAlarm(vehicle);
}

void CChildPreview::OnShowPage(bool shown)
{
    isShown = shown;
    windows->OnShowPage(isShown && showsVideo());
    pictures->OnShowPage(isShown && showsPictures());
}

void CChildPreview::SetFullView(bool full)
{
    title->setVisible(!full);
    toolBar->setVisible(!full);
    windows->SetFullView(full);
    pictures->SetFullView(full);
    tracking->SetFullView(full);
}
