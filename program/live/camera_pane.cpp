#include "program/live/camera_pane.h"

#include <QHBoxLayout>
#include <QStackedWidget>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/live/preset_dlg.h"
#include "program/live/ptz_dlg.h"
#include "program/live/video_set_dlg.h"
#include "support/base/seam.h"

CameraPane::CameraPane(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page),
      pad(new CPtzDlg(app)),
      presets(new CPresetDlg(app, [this] { return pad->GetSpeed(); })),
      colours(new CVideoSetDlg(app)),
      pages(new QStackedWidget)
{
    SetBkColor(Theme::bar);
    auto row = new QHBoxLayout;
    row->setSpacing(0);
    for (const auto& [image, text] :
         {std::pair("Tab_Ptz.png", 755), {"Tab_Preset.png", 178}, {"Tab_Video.png", 1387}}) {
        auto button = new CPngButton;
        button->SetPngImage(QString::fromLatin1(image));
        button->SetCaptionStyle({12});
        connect(button, &CPngButton::clicked, this, [this, page = int(tabs.size())] { choose(page); });
        row->addWidget(button);
        tabs.emplace_back(button, text);
    }
    row->addStretch();
    for (QWidget* page : std::initializer_list<QWidget*>{pad, presets, colours})
        pages->addWidget(page);
    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addLayout(row);
    column->addWidget(pages);

    // Not before the button that was pressed has heard that it was let go.
    connect(
        &app.cameras, &CameraControl::refused, this,
        [] { showMessage(LoadText(1235), LoadText(1209), MessageKind::Notice); }, Qt::QueuedConnection);
    connect(&app.cameras, &CameraControl::lost, this, [&app](const VideoRequest& camera) {
        constexpr quint32 notSent = 2764;
        app.failures.tell(camera.GUName, notSent);
    });
    choose(0);
    ReloadTexts();
}

void CameraPane::choose(int page)
{
    pages->setCurrentIndex(page);
    for (size_t i = 0; i < tabs.size(); ++i)
        tabs[i].first->SetSelected(int(i) == page);
}

void CameraPane::ShowCamera(const VideoRequest& channel)
{
    pad->ShowCamera(channel);
    presets->ShowCamera(channel);
    colours->ShowCamera(channel);
}

void CameraPane::ReloadTexts()
{
    for (const auto& [button, text] : tabs)
        button->setText(LoadText(text));
}

void CameraPane::ResetContent()
{
    ShowCamera({});
    choose(0);
}
