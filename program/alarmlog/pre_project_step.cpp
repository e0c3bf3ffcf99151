#include "program/alarmlog/pre_project_step.h"

#include <QDragEnterEvent>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPushButton>

#include "program/controls/num_edit.h"
#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "program/views/device_search.h"
#include "program/views/device_tree_view.h"
#include "program/views/dragged_node.h"
#include "program/views/split_layout.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

// --- The windows ---

StepPreview::StepPreview(const CManageList& devices, const PlanStep& step) : devices(devices), split(0)
{
    setAcceptDrops(true);
    setMinimumSize(450, 285);
    std::copy_n(step.windows.begin(), std::min(step.windows.size(), shown.size()), shown.begin());
    SetSplitMode(step.nWndSplit);
}

void StepPreview::SetSplitMode(int windows)
{
    constexpr int usual = 4;
    const bool isKnown = windows <= int(shown.size()) && !CalcSplitLayout(rect(), windows, {}, 1).empty();
    split = isKnown ? windows : usual;
    update();
}

std::vector<PlanWindow> StepPreview::windows() const
{
    return {shown.begin(), shown.begin() + split};
}

std::vector<QRect> StepPreview::cells() const
{
    return CalcSplitLayout(rect(), split, {}, 1);
}

void StepPreview::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), QColor(Theme::video));
    const std::vector<QRect> places = cells();
    for (size_t i = 0; i < places.size(); ++i) {
        painter.setPen(QColor(Theme::line));
        painter.drawRect(places[i].adjusted(0, 0, -1, -1));
        const QRect room = places[i].adjusted(6, 4, -6, -4);
        if (shown[i].DeviceID.isEmpty()) {
            painter.setPen(QColor(Theme::secondText));
            painter.drawText(room, Qt::AlignCenter | Qt::TextWordWrap, LoadText(2670));
            continue;
        }
        const auto write = [&](const QString& text, const QColor& colour, Qt::Alignment place) {
            painter.setPen(colour);
            painter.drawText(room, int(place) | Qt::AlignHCenter | Qt::TextSingleLine,
                             painter.fontMetrics().elidedText(text, Qt::ElideRight, room.width()));
        };
        write(shown[i].DeviceName, Theme::text, Qt::AlignVCenter);
        if (!shown[i].PUName.isEmpty())
            write(u"(%1)"_s.arg(shown[i].PUName), Theme::secondText, Qt::AlignTop);
    }
}

void StepPreview::dragEnterEvent(QDragEnterEvent* event)
{
    const auto channel = draggedNode(event->mimeData(), devices);
    event->setAccepted(channel && channel->isVideo());
}

void StepPreview::dropEvent(QDropEvent* event)
{
    const auto channel = draggedNode(event->mimeData(), devices);
    const std::vector<QRect> places = cells();
    for (size_t i = 0; channel && i < places.size(); ++i) {
        if (places[i].contains(event->position().toPoint())) {
            shown[i] = {channel->GUID.text(), channel->GUName, channel->PUName};
            break;
        }
    }
    update();
}

// --- The dialog ---

CPreProjectStep::CPreProjectStep(CDunmarrowApp& app, const PlanStep& step, const QString& plan, int number,
                                 QWidget* parent)
    : CCuDialog(parent),
      tree(new DeviceTreeView(app, DeviceModel::Contents::Cameras)),
      search(new DeviceSearch(*tree)),
      name(new QLineEdit(step.StepName.isEmpty() ? fillText(LoadText(1280), {number}) : step.StepName)),
      interval(new CNumEdit),
      preview(new StepPreview(app.devices, step))
{
    setWindowTitle(fillText(LoadText(1275), {plan, number}));
    resize(760, 520);
    constexpr int longestName = 255;
    name->setMaxLength(longestName);
    interval->setText(
        QString::number(std::clamp(step.nInterval, PlanStep::ShortestInterval, PlanStep::LongestInterval)));
    interval->setFixedWidth(60);

    auto channels = new QVBoxLayout;
    channels->addWidget(new QLabel(LoadText(1279)));
    channels->addWidget(search);
    channels->addWidget(tree, 1);
    auto intervalRow = new QHBoxLayout;
    intervalRow->addWidget(interval);
    auto unit = new QLabel(u"s (5s-600s)"_s);
    Theme::setLook(unit, Theme::Look::Note);
    intervalRow->addWidget(unit, 1);
    auto splitRow = new QHBoxLayout;
    for (const auto& [image, windows] :
         {std::pair("01", 1), {"04", 4}, {"06", 6}, {"08", 8}, {"09", 9}, {"10_1", 10}, {"16", 16}}) {
        auto button = new CPngButton;
        button->SetPngImage(u"WndNum_%1.png"_s.arg(QLatin1StringView(image)));
        button->setToolTip(fillText(LoadText(1281), {windows}));
        connect(button, &CPngButton::clicked, this, [this, windows = windows] { setSplit(windows); });
        splitRow->addWidget(button);
        splits.emplace_back(button, windows);
    }
    splitRow->addStretch();
    auto form = new QFormLayout;
    form->addRow(LoadText(1276), name);
    form->addRow(LoadText(1277), intervalRow);
    form->addRow(LoadText(1278), splitRow);

    auto ok = new QPushButton(LoadText(631));
    Theme::setLook(ok, Theme::Look::MainButton);
    auto cancel = new QPushButton(LoadText(38));
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    auto buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(cancel);
    buttons->addWidget(ok);
    auto right = new QVBoxLayout;
    right->addLayout(form);
    right->addWidget(preview, 1);
    right->addLayout(buttons);
    auto row = new QHBoxLayout(this);
    row->addLayout(channels, 1);
    row->addLayout(right, 2);
    setSplit(step.nWndSplit);
}

void CPreProjectStep::setSplit(int windows)
{
    preview->SetSplitMode(windows);
    for (const auto& [button, count] : splits)
        button->SetSelected(count == preview->splitMode());
}

PlanStep CPreProjectStep::step() const
{
    return {name->text(),
            std::clamp(interval->text().toInt(), PlanStep::ShortestInterval, PlanStep::LongestInterval),
            preview->splitMode(), preview->windows()};
}

bool CPreProjectStep::PreTranslateMessage(QKeyEvent* key)
{
    if (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter)
        search->onEnter();
    return CCuDialog::PreTranslateMessage(key);
}
