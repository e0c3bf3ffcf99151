#include "program/devconfig/alarm_motion.h"

#include <limits>

#include <QCheckBox>
#include <QComboBox>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>

#include "program/devconfig/alarm_rows.h"

namespace {
constexpr int columns = 15;

bool isMarked(const MotionGrid& cells, int column, int row)
{
    const int cell = row * columns + column;
    return cells[size_t(cell / 8)] >> (cell % 8) & 1;
}

void flip(MotionGrid& cells, int column, int row)
{
    const int cell = row * columns + column;
    cells[size_t(cell / 8)] ^= quint8(1 << (cell % 8));
}
} // namespace

CMoveStatic::CMoveStatic(CDunmarrowApp& app) : MarkedPicture(app) {}

void CMoveStatic::setCells(const MotionGrid& cells, int rowCount)
{
    marked = cells;
    rows = rowCount;
    start.reset();
    update();
}

void CMoveStatic::markAll(bool mark)
{
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            if (isMarked(marked, column, row) != mark)
                flip(marked, column, row);
        }
    }
    update();
}

std::optional<QPoint> CMoveStatic::cellAt(const QPoint& point) const
{
    const QRect place = picture();
    if (!place.contains(point))
        return {};
    const QPoint inside = point - place.topLeft();
    return QPoint(inside.x() * columns / place.width(), inside.y() * rows / place.height());
}

void CMoveStatic::toggle(const QPoint& from, const QPoint& to)
{
    for (int row = std::min(from.y(), to.y()); row <= std::max(from.y(), to.y()); ++row) {
        for (int column = std::min(from.x(), to.x()); column <= std::max(from.x(), to.x()); ++column) {
            if (isMarked(toggled, column, row))
                continue;
            flip(toggled, column, row);
            flip(marked, column, row);
        }
    }
    update();
}

void CMoveStatic::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    toggled = {};
    start = cellAt(event->position().toPoint());
    if (start)
        toggle(*start, *start);
}

void CMoveStatic::mouseMoveEvent(QMouseEvent* event)
{
    if (!(event->buttons() & Qt::LeftButton))
        return;
    if (const auto cell = cellAt(event->position().toPoint()); start && cell)
        toggle(*start, *cell);
}

void CMoveStatic::mouseReleaseEvent(QMouseEvent*)
{
    start.reset();
}

void CMoveStatic::drawMarks(QPainter& painter, const QRect& picture)
{
    const auto x = [&picture](int column) {
        return picture.left() + (column * picture.width() + columns - 1) / columns;
    };
    const auto y = [this, &picture](int row) {
        return picture.top() + (row * picture.height() + rows - 1) / rows;
    };
    QColor fill(Theme::alarm);
    fill.setAlpha(100);
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            if (isMarked(marked, column, row))
                painter.fillRect(QRect(QPoint(x(column), y(row)), QPoint(x(column + 1) - 1, y(row + 1) - 1)),
                                 fill);
        }
    }
    painter.setPen(QPen(QColor(Theme::onLine), 1));
    for (int column = 0; column < columns; ++column)
        painter.drawLine(x(column), picture.top(), x(column), picture.bottom());
    for (int row = 0; row < rows; ++row)
        painter.drawLine(picture.left(), y(row), picture.right(), y(row));
}

CAlarmMotion::CAlarmMotion(CDunmarrowApp& app)
    : CameraPage(app, 751, GetMotionParam, SetMotionParam, {ChannelType::Video, ChannelType::SubStream},
                 std::numeric_limits<size_t>::max()),
      grid(new CMoveStatic(app))
{
    using Camera = VxPlat_SoleMotionSet_t;
    constexpr quint32 seconds = 997;
    addItems(1166, 1167);
    QCheckBox* detect = form.addCheck(1168, item(&Camera::ChnSwitch));
    QComboBox* sensitivity =
        form.addChoice(1169, withUnit({8, 7, 6, 5, 4, 3, 2, 1}, 1196), item(&Camera::Sensitivity));
    QCheckBox* message = form.addCheck(1191, item(&Camera::ShowMessage));
    QCheckBox* mail = form.addCheck(1192, item(&Camera::SendEmail));
    QCheckBox* output = form.addCheck(1188, item(&Camera::AlarmOut));
    QComboBox* outputTime =
        form.addChoice(1189, withUnit({10, 20, 40, 60}, seconds), item(&Camera::AlarmOutTime));
    QCheckBox* fullScreen = form.addCheck(1190, item(&Camera::FullScreen));
    auto recording = new RecordingRows(
        form, {.record = 1197, .delay = 1170, .allCameras = 1171},
        {item(&Camera::Record), item(&Camera::RecordDelayTime), item(&Camera::RecordChannel)},
        [this] { return channelsOf(camerasOf(this->app, device().PUID)); });
    copyToo(&Camera::BuzzerMooTime);

    form.addValue([this] { grid->setCells(shownItem().RegionSetting, values.VideoFormat == 1 ? 10 : 12); },
                  [this] { shownItem().RegionSetting = grid->cells(); });
    copyToo(&Camera::RegionSetting);
    auto all = new QPushButton, none = new QPushButton;
    form.setTextOf(all, 1194);
    form.setTextOf(none, 1195);
    connect(all, &QPushButton::clicked, this, [this] { grid->markAll(true); });
    connect(none, &QPushButton::clicked, this, [this] { grid->markAll(false); });
    auto buttons = new QHBoxLayout;
    buttons->addWidget(all);
    buttons->addWidget(none);
    buttons->addStretch();
    auto aside = new QWidget;
    auto layout = new QVBoxLayout(aside);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(grid, 1);
    layout->addLayout(buttons);
    form.addAside(aside);

    const auto enable = [=, this] {
        const bool on = detect->isChecked();
        for (QWidget* control :
             {static_cast<QWidget*>(sensitivity), static_cast<QWidget*>(message), static_cast<QWidget*>(mail),
              static_cast<QWidget*>(output), static_cast<QWidget*>(grid), static_cast<QWidget*>(all),
              static_cast<QWidget*>(none)})
            control->setEnabled(on);
        recording->setEnabled(on);
        outputTime->setEnabled(on && output->isChecked());
        fullScreen->setEnabled(on && output->isChecked());
    };
    connect(detect, &QCheckBox::toggled, this, enable);
    connect(output, &QCheckBox::toggled, this, enable);
    enable();
    ReloadTexts();
}

void CAlarmMotion::valuesShown()
{
    grid->showCamera(camera());
}
