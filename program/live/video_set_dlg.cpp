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
      failure(new QLabel),
      button(new QPushButton)
{
    SetBkColor(Theme::pane);
    const std::array<QString, 4> images{u"Video_HueStatic.png"_s, u"Video_LightStatic.png"_s,
                                        u"Video_ConstrastStatic.png"_s, u"Video_SaturationStatic.png"_s};
    auto grid = new QGridLayout(this);
    grid->setContentsMargins(8, 10, 8, 8); // broad enough for the failure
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
    Theme::setLook(failure, Theme::Look::Error);
    grid->addWidget(failure, int(rows.size()), 0, 1, 2, Qt::AlignCenter);
    grid->addWidget(button, int(rows.size()) + 1, 0, 1, 2, Qt::AlignCenter);
    connect(button, &QPushButton::clicked, this, [this] {
        if (state == State::Failed) {
            enter(State::Empty);
            return read();
        }
        showValues({});
        write();
    });
    enter(State::Empty);
    ReloadTexts();
}

void CVideoSetDlg::ReloadTexts()
{
    for (const Row& row : rows) {
        row.icon->setToolTip(LoadText(row.tip));
        row.slider->setToolTip(LoadText(row.tip));
    }
    failure->setText(LoadText(2511));
    labelButton();
}

void CVideoSetDlg::labelButton()
{
    button->setText(LoadText(state == State::Failed ? 2512 : 1036));
}

void CVideoSetDlg::ShowCamera(const VideoRequest& channel)
{
    const bool isSame = camera.GUID == channel.GUID && camera.State == channel.State;
    camera = channel;
    if (isSame)
        return; // the operator may be at a slider
    enter(State::Empty);
    if (isVisible())
        read();
}

void CVideoSetDlg::showEvent(QShowEvent* event)
{
    CCuDialog::showEvent(event);
    enter(State::Empty);
    read();
}

void CVideoSetDlg::read()
{
    reading.cancel();
    if (camera.GUID.isEmpty())
        return showValues({0, 0, 0, 0});
    if (writers.contains(camera.GUID))
        return; // it reads once that is done
    reading.start([&library = app.library, camera = camera] { return GetColorParam(library, camera); },
                  [this](const Answer<VxPlat_SoleColorSet_t>& answer) {
                      if (answer)
                          showValues(*answer);
                      enter(answer ? State::Ready : State::Failed);
                  });
}

void CVideoSetDlg::write()
{
    if (state != State::Ready)
        return;
    reading.cancel();
    VxPlat_SoleColorSet_t colours;
    for (const Row& row : rows)
        colours.*row.value = quint8(row.slider->value());
    if (const auto writer = writers.find(camera.GUID); writer != writers.end())
        writer->second = colours;
    else
        send(camera, colours);
}

void CVideoSetDlg::send(const VideoRequest& to, const VxPlat_SoleColorSet_t& colours)
{
    writers[to.GUID].reset();
    const auto work = [&library = app.library, to, colours] {
        const auto look = [&]() -> std::optional<bool> {
            const auto held = GetColorParam(library, to);
            return held ? std::optional(*held == colours) : std::nullopt;
        };
        return giveOrder([&] { return SetColorParam(library, to, colours); }, look);
    };
    app.orders.give(to.GUID, work, this, [this, to](const OrderResult& order) { onWritten(to, order); });
}

void CVideoSetDlg::onWritten(const VideoRequest& to, const OrderResult& order)
{
    if (!order.isDone())
        app.tellFailure(to.GUName, order, 1900);
    if (const auto next = std::exchange(writers[to.GUID], std::nullopt))
        return send(to, *next);
    writers.erase(to.GUID);
    if (isVisible() && to.GUID == camera.GUID && !(order.isDone() && state == State::Ready))
        read();
}

void CVideoSetDlg::showValues(const VxPlat_SoleColorSet_t& colours)
{
    for (const Row& row : rows) {
        const QSignalBlocker quiet(row.slider);
        row.slider->setValue(colours.*row.value);
    }
}

void CVideoSetDlg::enter(State next)
{
    state = next;
    for (const Row& row : rows)
        row.slider->setEnabled(state == State::Ready);
    button->setEnabled(state != State::Empty);
    failure->setVisible(state == State::Failed);
    labelButton();
}
