/*
 * Shows one picture of a page large, with a list of four rows beside it, and lets the operator
 * step through the others. Both ShowPicture() and the arrow buttons end in scroll(), which moves
 * the list and keeps the chosen picture among its visible rows. choose() starts loading the whole
 * file; until that is there, painting uses the small picture from the shared PagePictures. The
 * places are computed from the size of the view on each use, so painting and mouse agree on them.
 */
#include "program/playback/picture_detail.h"

#include <QMouseEvent>
#include <QPainter>

#include "program/controls/png_button.h"
#include "program/controls/texts.h"
#include "support/base/seam.h"

using namespace Qt::StringLiterals;

namespace {
constexpr int listWidth = 200, listMargin = 40, top = 20;
constexpr int captionHeight = 28;
} // namespace

// The pictures are held by reference and belong to the caller, so they have to outlive this view.
CViewPlayBackPicDetail::CViewPlayBackPicDetail(const PagePictures& pictures)
    : CCuDialog(nullptr, Place::Page),
      pictures(pictures),
      up(new CPngButton(this)),
      down(new CPngButton(this)),
      all(new CPngButton(this)),
      open(new CPngButton(this))
{
    SetBkColor(Theme::video);
    up->SetPngImage(u"up.png"_s);
    down->SetPngImage(u"down.png"_s);
    all->SetPngImage(u"Multi.png"_s);
    open->SetPngImage(u"OpenPic.png"_s);
    connect(up, &CPngButton::clicked, this, [this] { scroll(-1); });
    connect(down, &CPngButton::clicked, this, [this] { scroll(1); });
    connect(all, &CPngButton::clicked, this, &CViewPlayBackPicDetail::closed);
    connect(open, &CPngButton::clicked, this, &CViewPlayBackPicDetail::openOnDesktop);
    connect(&pictures, &PagePictures::changed, this, [this] {
        // The whole file is tried again only while none is loaded. The repaint is needed in any
        // case, as a small picture of the list may have changed.
        if (isVisible() && whole.image().isNull())
            choose(chosen); // its file may be there now
        update();
    });
    ReloadTexts();
}

void CViewPlayBackPicDetail::ReloadTexts()
{
    all->setToolTip(LoadText(1501));
    open->setToolTip(LoadText(1502));
    update();
}

/// The picture becomes the second one of the list, as far as there are others around it.
void CViewPlayBackPicDetail::ShowPicture(int index)
{
    choose(index);
    // Of 16 pictures, number 5 puts 4 on top, 0 puts 0 there, and 15 gives 12, so that the last
    // page of the list is full. With fewer than four the top is 0. The scroll by nothing then sets
    // the arrows.
    first = std::clamp(index - 1, 0, std::max(pictures.count() - Rows, 0));
    scroll(0);
}

void CViewPlayBackPicDetail::choose(int index)
{
    chosen = index;
    // Cleared first, so that the previous picture is not shown under the new number. A picture
    // without a small one is not loaded now; the changed signal brings another try.
    whole.clear();
    if (chosen < pictures.count() && !pictures.image(chosen).isNull())
        whole.load(pictures.path(chosen), {}, [this] { update(); });
    update();
}

/// What is chosen stays in view.
void CViewPlayBackPicDetail::scroll(int rows)
{
    first = std::clamp(first + rows, 0, std::max(pictures.count() - Rows, 0));
    // With 4 on top and 5 chosen, one step down keeps 5, and the next puts 6 on top and chooses
    // it. An unchanged choice is not made again, which would load its file anew.
    const int inView = std::clamp(chosen, first, std::min(first + Rows, pictures.count()) - 1);
    if (inView != chosen)
        choose(inView);
    up->setEnabled(first > 0);
    down->setEnabled(first < pictures.count() - Rows);
    update();
}

void CViewPlayBackPicDetail::openOnDesktop()
{
    // The leading colons reach the free function; without them the method would find itself.
    if (!::openOnDesktop(pictures.path(chosen)))
        showMessage(LoadText(1503) + pictures.path(chosen), LoadText(1209), MessageKind::Notice);
}

// --- Places ---

QRect CViewPlayBackPicDetail::listArea() const
{
    return {width() - listMargin - listWidth, top, listWidth, height() - 2 * top};
}

QRect CViewPlayBackPicDetail::row(int number) const
{
    // Leaves 30 pixels above and below for the arrows, and 20 under each picture for its caption.
    // A view 640 high has a list of 600, of which 540 remain: 135 for each row, 115 of them for
    // the picture.
    const QRect area = listArea().adjusted(20, 30, -20, -30);
    const int height = area.height() / Rows;
    return {area.left(), area.top() + height * number, area.width(), height - 20};
}

/// The small one until the whole is there.
const QImage& CViewPlayBackPicDetail::picture() const
{
    return whole.image().isNull() ? pictures.image(chosen) : whole.image();
}

QRect CViewPlayBackPicDetail::pictureRect() const
{
    // In a view of 1000 by 640 the room is 660 by 572. A picture of 704 by 576 becomes 660 by 540
    // there.
    const QRect room(50, top, listArea().left() - 100, height() - 2 * top - captionHeight);
    QSize size = picture().size();
    // Keeps a frame of usual shape in place while there is no picture at all.
    if (size.isEmpty())
        size = {704, 576};
    size.scale(room.size(), Qt::KeepAspectRatio);
    // Centred across, but not down: the picture stays at the top with its caption directly below.
    return {room.left() + (room.width() - size.width()) / 2, room.top(), size.width(), size.height()};
}

void CViewPlayBackPicDetail::resizeEvent(QResizeEvent*)
{
    const QRect area = listArea();
    up->move(area.center().x() - up->width() / 2, area.top());
    down->move(area.center().x() - down->width() / 2, area.bottom() - down->height());
    open->move(area.left() - open->width() - 12, top);
    all->move(open->x(), top + open->height() + 10);
}

// --- Painting ---

void CViewPlayBackPicDetail::paintEvent(QPaintEvent* event)
{
    CCuDialog::paintEvent(event);
    // Without pictures there is nothing to index, so only the background is painted.
    if (!pictures.count())
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    QFont font = painter.font();
    font.setPixelSize(12);
    painter.setFont(font);
    drawPicture(painter);
    drawList(painter);
}

void CViewPlayBackPicDetail::drawPicture(QPainter& painter) const
{
    const QRect place = pictureRect();
    painter.fillRect(place, QColor(Theme::well));
    painter.drawImage(place, picture());
    // The bottom of a QRect is its last line inside, hence the one added.
    const QRect caption(place.left(), place.bottom() + 1, place.width(), captionHeight);
    painter.fillRect(caption, QColor(Theme::bar));

    // When it was taken at the left, and by which channel at the right.
    const PagePictures::Source& source = pictures.source();
    const QString taken =
        LoadText(1099) + u": "_s + source.date.toString(u"yyyy-MM-dd"_s) + u' ' + pictures.name(chosen);
    const QString channel = LoadText(1100) + u": "_s + source.channel;
    const QRect words = caption.adjusted(8, 0, -8, 0);
    painter.setPen(QColor(Theme::text));
    painter.drawText(words, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextSingleLine, taken);
    // What the time leaves over, less a gap of 20. With 400 for the words and a time of 250, the
    // channel gets 130 and is shortened to fit; with 60 or less it is left out.
    const int left = words.width() - painter.fontMetrics().horizontalAdvance(taken) - 20;
    if (left > 60)
        painter.drawText(words, Qt::AlignVCenter | Qt::AlignRight | Qt::TextSingleLine,
                         painter.fontMetrics().elidedText(channel, Qt::ElideRight, left));
}

void CViewPlayBackPicDetail::drawList(QPainter& painter) const
{
    painter.fillRect(listArea(), QColor(Theme::bar));
    for (int i = first; i < std::min(first + Rows, pictures.count()); ++i) {
        const QRect room = row(i - first);
        QRect place = room;
        // A picture not there yet has no size, and its dark frame fills the whole row.
        if (const QSize size = pictures.image(i).size(); !size.isEmpty())
            place.setSize(size.scaled(room.size(), Qt::KeepAspectRatio));
        place.moveCenter(room.center());
        painter.fillRect(place, QColor(Theme::well));
        painter.drawImage(place, pictures.image(i));
        if (i == chosen) {
            painter.setPen(QPen(QColor(Theme::accent), 2));
            painter.drawRect(place);
        }
        const QRect caption(place.left(), place.bottom() + 2, place.width(), 16);
        painter.setPen(QColor(i == chosen ? Theme::strongText : Theme::secondText));
        // The name up to its first dot; the count beside it starts at 1.
        painter.drawText(caption, Qt::AlignLeft, pictures.name(i).section(u'.', 0, 0));
        painter.drawText(caption, Qt::AlignRight, u"%1/%2"_s.arg(i + 1).arg(pictures.count()));
    }
}

// --- The mouse ---

void CViewPlayBackPicDetail::mousePressEvent(QMouseEvent* event)
{
    // Goes through the same rows as drawList(). A row whose small picture is missing can't be
    // chosen.
    for (int i = first; i < std::min(first + Rows, pictures.count()); ++i) {
        if (row(i - first).contains(event->position().toPoint()) && !pictures.image(i).isNull())
            choose(i);
    }
}

void CViewPlayBackPicDetail::mouseDoubleClickEvent(QMouseEvent* event)
{
    // Double clicks in the list are left out, as quick clicks there are meant to choose, not to
    // leave the view.
    if (!listArea().contains(event->position().toPoint()))
        emit closed();
}
