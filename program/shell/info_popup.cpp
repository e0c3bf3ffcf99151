#include "program/shell/info_popup.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScreen>
#include <QVBoxLayout>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "support/base/seam.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {
constexpr int innerWidth = 280;
constexpr int step = 2; ///< pixels

quint32 captionOf(NoteKind kind)
{
    switch (kind) {
    case NoteKind::Snapshot:
        return 394;
    case NoteKind::Talk:
        return 212;
    case NoteKind::Alarm:
        return 93;
    case NoteKind::Notice:
        break;
    }
    return 395;
}
} // namespace

CDlgInfo::CDlgInfo(Failures& failures)
    : failures(failures), caption(new QLabel), words(new QLabel), picture(new QLabel)
{
    setWindowFlags(Qt::ToolTip);
    setAttribute(Qt::WA_ShowWithoutActivating);

    auto close = new CPngButton;
    close->SetPngImage(u"Login_Btn_Close.png"_s);
    connect(close, &CPngButton::clicked, this, &CDlgInfo::Close);
    auto title = new QHBoxLayout;
    title->addWidget(caption, 1);
    title->addWidget(close);
    words->setWordWrap(true);
    words->setFixedWidth(innerWidth);

    auto layout = new QVBoxLayout(this);
    layout->setContentsMargins(12, 5, 5, 14);
    layout->addLayout(title);
    layout->addWidget(words);
    layout->addWidget(picture);
    layout->setSizeConstraint(QLayout::SetFixedSize);

    connect(&timer, &QTimer::timeout, this, &CDlgInfo::tick);
    gathering.setSingleShot(true);
    gathering.setInterval(100ms);
    connect(&gathering, &QTimer::timeout, this, [this] {
        const bool hasItsTime = isVisible() && phase != Phase::Sinking;
        if (!hasItsTime || (failuresShown && !waiting))
            showFailures();
    });
}

void CDlgInfo::ShowMessage(NoteKind kind, const QString& text)
{
    if (failures.unread().empty())
        return display(kind, text);
    waiting = {kind, text};
    TellFailures();
}

void CDlgInfo::TellFailures()
{
    if (!gathering.isActive())
        gathering.start();
}

void CDlgInfo::showFailures()
{
    if (failures.unread().empty())
        return;
    display(NoteKind::Notice, inShort(failures.unread()));
    failuresShown = failures.unread().size();
}

bool CDlgInfo::showNext()
{
    const size_t read = std::exchange(failuresShown, 0);
    failures.markRead(read);
    if (waiting && (read || failures.unread().empty())) {
        const auto [kind, text] = *std::exchange(waiting, std::nullopt);
        display(kind, text);
        return true;
    }
    showFailures();
    return failuresShown;
}

void CDlgInfo::display(NoteKind kind, const QString& text)
{
    link = kind == NoteKind::Snapshot ? text : QString();
    const QPixmap image(link);
    picture->setVisible(!image.isNull());
    picture->setPixmap(image.isNull() ? image : image.scaledToWidth(innerWidth, Qt::SmoothTransformation));
    caption->setText(LoadText(captionOf(kind)));
    // Lines may end within a path, also where a digit follows.
    words->setText(QString(text).replace(u'/', u"/\u200b"_s));
    Theme::setLook(words, kind == NoteKind::Alarm      ? Theme::Look::Error
                          : kind == NoteKind::Snapshot ? Theme::Look::Status
                                                       : Theme::Look::Normal);
    setCursor(link.isEmpty() ? Qt::ArrowCursor : Qt::PointingHandCursor);
    layout()->activate();
    mouse = QCursor::pos();
    enter(Phase::Rising);
    tick();
    show();
}

void CDlgInfo::Close()
{
    goAway();
    showNext();
}

void CDlgInfo::ResetContent()
{
    goAway();
    gathering.stop();
    waiting.reset();
    failuresShown = 0;
}

void CDlgInfo::goAway()
{
    timer.stop();
    offset = 0;
    hide();
}

void CDlgInfo::enter(Phase next)
{
    phase = next;
    timer.start(phase == Phase::Holding ? 5000ms : 5ms);
}

void CDlgInfo::tick()
{
    const bool underMouse = isVisible() && geometry().contains(QCursor::pos());
    if (phase == Phase::Holding) {
        const QPoint before = std::exchange(mouse, QCursor::pos());
        const bool othersWait = waiting || failures.unread().size() > failuresShown;
        const bool isRead = underMouse && !(mouse == before && othersWait);
        if (!isRead && !showNext())
            enter(Phase::Sinking);
        return;
    }
    const QRect whole = screen()->geometry(), free = screen()->availableGeometry();
    const int top = height() + whole.bottom() - free.bottom();
    offset = std::min(top, offset + (phase == Phase::Rising ? step : -step));
    move(free.right() + 1 - width(), whole.bottom() + 1 - offset);
    if (phase == Phase::Rising && offset == top)
        enter(Phase::Holding);
    else if (phase == Phase::Sinking && underMouse)
        enter(Phase::Rising);
    else if (offset <= 0)
        goAway();
}

void CDlgInfo::mousePressEvent(QMouseEvent*)
{
    if (!link.isEmpty())
        openOnDesktop(link);
}

void CDlgInfo::paintEvent(QPaintEvent* event)
{
    CCuDialog::paintEvent(event);
    QPainter painter(this);
    painter.setPen(QColor(Theme::fieldLine)); // apart from whatever lies below
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
