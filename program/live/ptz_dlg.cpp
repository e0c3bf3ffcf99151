#include "program/live/ptz_dlg.h"

#include <QGridLayout>
#include <QLabel>
#include <QPainter>
#include <QSlider>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

namespace {
constexpr QRect pad(8, 10, 104, 104);
constexpr int cell = 33;
} // namespace

CPtzDlg::CPtzDlg(CDunmarrowApp& app)
    : CCuDialog(nullptr, Place::Page), app(app), hand(app.cameras), speed(new QSlider(Qt::Horizontal, this))
{
    SetBkColor(Theme::pane);
    setFixedHeight(160);

    const auto addButton = [this](const QString& image, QPoint place) {
        auto button = new CPngButton(this);
        button->SetPngImage(image);
        button->move(place);
        button->setFocusPolicy(Qt::NoFocus);
        const auto movement = CameraControl::Movement(buttons.size());
        connect(button, &CPngButton::pressed, this, [this, button, movement] {
            if (movement == CameraControl::Scan)
                this->app.cameras.toggleScan(camera, GetSpeed());
            else
                hand.press(button, camera, movement, GetSpeed());
        });
        buttons.push_back(button);
    };
    int number = 0;
    for (const char* direction :
         {"leftup", "up", "rightup", "left", "rorate", "right", "leftdown", "down", "rightdown"}) {
        addButton(u"ptz_%1.png"_s.arg(QLatin1StringView(direction)),
                  pad.topLeft() + QPoint(2 + number % 3 * cell, 2 + number / 3 * cell));
        ++number;
    }
    // Each lens command has a row: its name between less and more. Their texts begin with more zoom, but less
    // iris and focus.
    constexpr int less = 118, more = 179;
    constexpr int zoomRow = 14, focusRow = 47, irisRow = 80;
    addButton(u"ptz_zoomup.png"_s, {more, zoomRow});
    addButton(u"ptz_zoomdown.png"_s, {less, zoomRow});
    addButton(u"ptz_irisdown.png"_s, {less, irisRow});
    addButton(u"ptz_irisup.png"_s, {more, irisRow});
    addButton(u"ptz_focusdown.png"_s, {less, focusRow});
    addButton(u"ptz_focusup.png"_s, {more, focusRow});

    for (const QRect& place : {QRect(143, zoomRow, 36, 25), QRect(143, focusRow, 36, 25),
                               QRect(143, irisRow, 36, 25), QRect(10, 123, 46, 25)}) {
        auto name = new QLabel(this);
        name->setGeometry(place);
        name->setAlignment(place.x() < pad.right() ? Qt::AlignLeft | Qt::AlignVCenter : Qt::AlignCenter);
        Theme::setLook(name, Theme::Look::Note);
        names.push_back(name);
    }
    speed->setGeometry(58, 126, 142, 18);
    speed->setRange(0, 100);
    speed->setValue(50);
    connect(&app.cameras, &CameraControl::scanChanged, this, &CPtzDlg::updateButtons);
    updateButtons();
    ReloadTexts();
}

int CPtzDlg::GetSpeed() const
{
    return speed->value();
}

void CPtzDlg::ShowCamera(const VideoRequest& channel)
{
    camera = channel;
    updateButtons();
}

void CPtzDlg::updateButtons()
{
    const bool isMovable = CameraControl::isMovable(camera);
    for (QWidget* control : findChildren<QWidget*>())
        control->setEnabled(isMovable);
    buttons[CameraControl::Scan]->SetSelected(app.cameras.isScanning(camera.GUID));
}

void CPtzDlg::ReloadTexts()
{
    constexpr quint32 firstTip = 331, firstName = 1388;
    for (size_t i = 0; i < buttons.size(); ++i)
        buttons[i]->setToolTip(LoadText(firstTip + quint32(i)));
    for (size_t i = 0; i < names.size(); ++i)
        names[i]->setText(LoadText(firstName + quint32(i)));
}

void CPtzDlg::paintEvent(QPaintEvent* event)
{
    CCuDialog::paintEvent(event);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QColor(Theme::edge));
    painter.setBrush(QColor(Theme::ground));
    painter.drawRoundedRect(QRectF(pad).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);
}
