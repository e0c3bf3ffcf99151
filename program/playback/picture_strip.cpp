#include "program/playback/picture_strip.h"

#include <QMouseEvent>
#include <QPainter>

#include "program/controls/png_button.h"

using namespace Qt::StringLiterals;

namespace {
constexpr QSize pictureSize(121, 99);
constexpr int stripHeight = 178, captionHeight = 22;
constexpr int leftMargin = 78, margins = 150, cellWidth = 140;
constexpr int buttonMargin = 30, buttonTop = 60;
} // namespace

CPicPlayBackBtm::CPicPlayBackBtm()
    : CCuDialog(nullptr, Place::Page),
      earlier(new CPngButton(this)),
      later(new CPngButton(this)),
      timeLine(new CPicTimerPlayBack(day))
{
    SetBkColor(Theme::pane);
    setFixedHeight(stripHeight);
    setMouseTracking(true);
    timeLine->setParent(this);
    earlier->SetPngImage(u"PicLeft.png"_s);
    later->SetPngImage(u"PicRight.png"_s);
    connect(earlier, &CPngButton::clicked, this, [this] { scroll(-1); });
    connect(later, &CPngButton::clicked, this, [this] { scroll(1); });
    connect(timeLine, &CPicTimerPlayBack::picked, this, &CPicPlayBackBtm::pick);
    connect(timeLine, &CPicTimerPlayBack::hovered, this, [this](int page) {
        hovered = page;
        update();
    });
    sliding.setInterval(25);
    connect(&sliding, &QTimer::timeout, this, &CPicPlayBackBtm::slideOn);
    showPages();
}

void CPicPlayBackBtm::SetPictures(const QString& channel, const QString& nextFolder,
                                  std::vector<DayPicture> dayPictures)
{
    day.set(std::move(dayPictures));
    folder = nextFolder;
    ready.clear();
    pictures.clear();
    timeLine->ClearReady();
    timeLine->SetTitle(channel);
    showPages();
}

void CPicPlayBackBtm::SetReady(const QString& name)
{
    const int page = day.pageOf(name);
    if (page < 0)
        return;
    ready.insert(page);
    pictures.erase(page); // it may have been looked for in vain
    timeLine->SetReady(page);
    loadPictures();
}

/// Those of the pages shown, and of no others.
void CPicPlayBackBtm::loadPictures()
{
    std::erase_if(pictures, [this](const auto& picture) { return !day.isShown(picture.first); });
    for (int page = day.first(); page < day.last(); ++page) {
        if (ready.contains(page) && !pictures.contains(page))
            pictures[page].load(folder + u'/' + day.page(page).front().name(), pictureSize * 2,
                                [this] { update(); });
    }
}

void CPicPlayBackBtm::showPages()
{
    loadPictures();
    earlier->setEnabled(day.first() > 0);
    later->setEnabled(day.last() < day.count());
    timeLine->update();
    update();
}

// --- The operator ---

void CPicPlayBackBtm::pick(int page)
{
    if (page == day.selected())
        return;
    day.select(page);
    showPages();
    emit pagePicked(page);
}

void CPicPlayBackBtm::scroll(int by)
{
    if (!day.scroll(by))
        return;
    slid = by * cellWidth;
    sliding.start();
    showPages();
}

void CPicPlayBackBtm::slideOn()
{
    constexpr int step = 15;
    slid = slid > 0 ? std::max(slid - step, 0) : std::min(slid + step, 0);
    if (slid == 0)
        sliding.stop();
    update();
}

void CPicPlayBackBtm::mousePressEvent(QMouseEvent* event)
{
    const int page = pageAt(event->position().toPoint());
    if (event->button() == Qt::LeftButton && ready.contains(page))
        pick(page);
}

void CPicPlayBackBtm::mouseMoveEvent(QMouseEvent* event)
{
    hovered = pageAt(event->position().toPoint());
    timeLine->SetHovered(hovered);
    update();
}

void CPicPlayBackBtm::leaveEvent(QEvent*)
{
    hovered = -1;
    timeLine->SetHovered(hovered);
    update();
}

// --- The cells ---

void CPicPlayBackBtm::resizeEvent(QResizeEvent*)
{
    earlier->move(buttonMargin, buttonTop);
    later->move(width() - buttonMargin - later->width(), buttonTop);
    timeLine->setGeometry(0, height() - timeLine->height(), width(), timeLine->height());
    day.setRoom((width() - margins) / cellWidth);
    showPages();
}

QRect CPicPlayBackBtm::cell(int page) const
{
    // What the cells leave of the width lies between them.
    const int room = std::max((width() - margins) / cellWidth, 1);
    const int step = cellWidth + std::max((width() - margins) % cellWidth, 0) / std::max(room - 1, 1);
    return {QPoint(leftMargin + (page - day.first()) * step + slid, captionHeight + 2), pictureSize};
}

int CPicPlayBackBtm::pageAt(QPoint point) const
{
    for (int page = day.first(); page < day.last(); ++page) {
        if (cell(page).contains(point))
            return page;
    }
    return -1;
}

void CPicPlayBackBtm::paintEvent(QPaintEvent* event)
{
    CCuDialog::paintEvent(event);
    QPainter painter(this);
    QFont font = painter.font();
    font.setPixelSize(12);
    painter.setFont(font);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setClipRect(rect().adjusted(55, 0, -55, 0));
    for (int page = day.first(); page < day.last(); ++page)
        drawCell(painter, page);
}

void CPicPlayBackBtm::drawCell(QPainter& painter, int page) const
{
    const QRect place = cell(page);
    const bool isSelected = page == day.selected();
    // Further pictures lie below the first one.
    painter.setPen(QColor(Theme::secondText));
    for (const int depth : {4, 2})
        painter.drawRect(place.translated(-depth, depth).adjusted(0, 0, -1, -1));
    painter.fillRect(place, QColor(Theme::well));
    if (const auto picture = pictures.find(page); picture != pictures.end())
        painter.drawImage(place, picture->second.image());
    if (isSelected || page == hovered) {
        painter.setPen(QPen(QColor(isSelected ? Theme::accent : Theme::fieldLineHover), 2));
        painter.drawRect(place);
    }
    painter.setPen(QColor(isSelected ? Theme::strongText : Theme::text));
    painter.drawText(QRect(place.left(), 0, place.width(), captionHeight), Qt::AlignCenter,
                     day.page(page).front().time.toString(u"HH:mm:ss"_s));
}
