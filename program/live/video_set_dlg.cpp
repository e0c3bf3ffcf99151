#include "program/live/video_set_dlg.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QSignalBlocker>
#include <QSlider>

#include "program/controls/skin.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

CVideoSetDlg::CVideoSetDlg(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page),
      app(app),
      rows{{{&VxPlat_SoleColorSet_t::Chroma, 1041, nullptr, nullptr},
            {&VxPlat_SoleColorSet_t::Brightness, 1040, nullptr, nullptr},
            {&VxPlat_SoleColorSet_t::contrast, 1042, nullptr, nullptr},
            {&VxPlat_SoleColorSet_t::saturation, 1039, nullptr, nullptr}}},
      defaults(new QPushButton)
{
    SetBkColor(Theme::pane);
    const std::array<QString, 4> images{u"Video_HueStatic.png"_s, u"Video_LightStatic.png"_s,
                                        u"Video_ConstrastStatic.png"_s, u"Video_SaturationStatic.png"_s};
    auto grid = new QGridLayout(this);
    grid->setContentsMargins(20, 10, 14, 8);
    grid->setVerticalSpacing(4);
    for (size_t i = 0; i < rows.size(); ++i) {
        Row& row = rows[i];
        row.icon = new QLabel;
        row.icon->setPixmap(LoadSkinImage(images[i]));
        row.slider = new QSlider(Qt::Horizontal);
        row.slider->setRange(0, 63);
        grid->addWidget(row.icon, int(i), 0);
        grid->addWidget(row.slider, int(i), 1);
        connect(row.slider, &QSlider::sliderReleased, this, &CVideoSetDlg::write);
        connect(row.slider, &QSlider::valueChanged, this, [this, slider = row.slider] {
            if (!slider->isSliderDown()) // a key or the wheel
                write();
        });
    }
    grid->addWidget(defaults, int(rows.size()), 0, 1, 2, Qt::AlignCenter);
    connect(defaults, &QPushButton::clicked, this, [this] {
        showValues({});
        write();
    });
    setReady(false);
    ReloadTexts();
}

void CVideoSetDlg::ReloadTexts()
{
    for (const Row& row : rows) {
        row.icon->setToolTip(LoadText(row.tip));
        row.slider->setToolTip(LoadText(row.tip));
    }
    defaults->setText(LoadText(1036));
}

void CVideoSetDlg::ShowCamera(const VideoRequest& channel)
{
    const bool isSame = camera.GUID == channel.GUID && camera.State == channel.State;
    camera = channel;
    if (isSame)
        return; // the operator may be at a slider
    setReady(false);
    if (isVisible())
        read();
}

void CVideoSetDlg::showEvent(QShowEvent* event)
{
    CCuDialog::showEvent(event);
    read();
}

void CVideoSetDlg::read()
{
    reading.cancel();
    if (camera.GUID.isEmpty())
        return showValues({0, 0, 0, 0});
    if (writing.isRunning())
        return; // it reads once that is done
    reading.start([&library = app.library, camera = camera] { return GetColorParam(library, camera); },
                  [this](const Answer<VxPlat_SoleColorSet_t>& answer) {
                      if (answer)
                          showValues(*answer);
                      setReady(bool(answer));
                  });
}

void CVideoSetDlg::write()
{
    if (!isReady)
        return;
    reading.cancel();
    Change change{camera, {}};
    for (const Row& row : rows)
        change.colours.*row.value = quint8(row.slider->value());
    waiting = std::move(change);
    if (!writing.isRunning())
        writeNext();
}

void CVideoSetDlg::writeNext()
{
    const Change change = *std::exchange(waiting, std::nullopt);
    writing.start(
        [&library = app.library, change] { return SetColorParam(library, change.camera, change.colours); },
        [this, change](KestriloResult result) {
            if (result != KestriloResult::Ok)
                app.ShowNote(NoteKind::Notice, change.camera.GUName + u'\n' + LoadText(1900));
            if (waiting)
                return writeNext();
            const bool isShown = change.camera.GUID == camera.GUID;
            if (isVisible() && (!isReady || (isShown && result != KestriloResult::Ok)))
                read();
        });
}

void CVideoSetDlg::showValues(const VxPlat_SoleColorSet_t& colours)
{
    for (const Row& row : rows) {
        const QSignalBlocker quiet(row.slider);
        row.slider->setValue(colours.*row.value);
    }
}

void CVideoSetDlg::setReady(bool ready)
{
    isReady = ready;
    for (const Row& row : rows)
        row.slider->setEnabled(ready);
    defaults->setEnabled(ready);
}
