#include "program/live/zoom_window.h"

#include <QHBoxLayout>
#include <QMouseEvent>
#include <QPainter>
#include <QSignalBlocker>
#include <QSlider>
#include <QWindow>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

CPreviewCDlg::CPreviewCDlg(QWidget* liveWindow)
    : CCuDialog(liveWindow),
      display(new PlayerSurface),
      closer(new CPngButton),
      wider(new CPngButton),
      slider(new QSlider(Qt::Horizontal))
{
    setWindowFlags(Qt::Tool | Qt::FramelessWindowHint);
    setAttribute(Qt::WA_ShowWithoutActivating);
    SetBkColor(Theme::bar);
    setMinimumSize(200, 160);
    display->say(PictureSurface::Note::None);
    closer->SetPngImage(u"ZOOMAdd.png"_s);
    wider->SetPngImage(u"ZOOMSub.png"_s);
    slider->setRange(0, 90);
    slider->setPageStep(1);

    auto strip = new QHBoxLayout;
    strip->setSpacing(0);
    strip->addWidget(wider);
    strip->addWidget(slider, 1);
    strip->addWidget(closer);
    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(display, 1);
    column->addLayout(strip);

    connect(slider, &QSlider::valueChanged, this, [this](int position) { setPercent(100 - position); });
    connect(closer, &CPngButton::clicked, this, [this] { setPercent(area.percent() - 1); });
    connect(wider, &CPngButton::clicked, this, [this] { setPercent(area.percent() + 1); });
    ReloadTexts();
}

void CPreviewCDlg::ReloadTexts()
{
    closer->setToolTip(LoadText(340));
    wider->setToolTip(LoadText(341));
}

void CPreviewCDlg::Attach(const VxPlayHandle& next)
{
    Detach();
    player = next;
    VxPlaySetPlayWnd(player, &display->pictures());
    VxPlayRegisterDrawFun(player, &display->pictures(),
                          [this](QPainter& painter, const QRect& picture) { draw(painter, picture); });
}

void CPreviewCDlg::Detach()
{
    if (!player)
        return;
    VxPlayAdjustViewArea(player, {});
    VxPlayDelPlayWnd(player, &display->pictures());
    player.reset();
    applied = {};
}

void CPreviewCDlg::setPercent(int percent)
{
    area.setPercent(percent);
    const QSignalBlocker quiet(slider);
    slider->setValue(100 - area.percent());
    apply();
    emit adjusted();
}

void CPreviewCDlg::apply()
{
    const QMargins margins = area.margins(VxPlayGetPlayPicSize(player));
    if (std::exchange(applied, margins) != margins)
        VxPlayAdjustViewArea(player, margins);
    display->update();
}

/// The first picture of a channel, and each size of this window, are told here alone.
void CPreviewCDlg::draw(QPainter& painter, const QRect& picture)
{
    area.setSize(picture.size());
    if (const QMargins margins = area.margins(VxPlayGetPlayPicSize(player)); margins != applied)
        apply();
    constexpr int lineWidth = 3;
    const QRectF frame = area.rect().translated(picture.topLeft());
    constexpr double half = lineWidth / 2.0;
    painter.fillRect(frame, QColor(255, 0, 0, 50));
    painter.setPen(QPen(QColor(255, 0, 0), lineWidth, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    painter.drawRect(frame.adjusted(half, half, -half, -half));
}

// --- The mouse ---

void CPreviewCDlg::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    constexpr int border = 5;
    const QPoint point = event->position().toPoint();
    Qt::Edges edges;
    edges.setFlag(Qt::LeftEdge, point.x() < border);
    edges.setFlag(Qt::RightEdge, point.x() >= width() - border);
    edges.setFlag(Qt::TopEdge, point.y() < border);
    edges.setFlag(Qt::BottomEdge, point.y() >= height() - border);
    if (edges && windowHandle() && windowHandle()->startSystemResize(edges))
        return;
    dragStart = event->globalPosition().toPoint();
    area.beginDrag();
}

void CPreviewCDlg::mouseMoveEvent(QMouseEvent* event)
{
    if (!dragStart || !(event->buttons() & Qt::LeftButton))
        return dragStart.reset();
    area.drag(event->globalPosition().toPoint() - *dragStart);
    apply();
    emit adjusted();
}

void CPreviewCDlg::mouseReleaseEvent(QMouseEvent*)
{
    dragStart.reset();
}
