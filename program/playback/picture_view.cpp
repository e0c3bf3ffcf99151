#include "program/playback/picture_view.h"

#include <QMouseEvent>
#include <QPainter>

#include "program/controls/skin.h"

using namespace Qt::StringLiterals;

// --- The pictures ---

void PagePictures::show(const Source& source, std::span<const DayPicture> pictures)
{
    from = source;
    shown = int(pictures.size());
    for (size_t i = 0; i < cells.size(); ++i) {
        cells[i].file.clear();
        cells[i].name = i < pictures.size() ? pictures[i].name() : QString();
    }
    emit changed();
}

void PagePictures::load(const QString& name)
{
    constexpr QSize thumbnail(640, 480);
    for (int i = 0; i < shown; ++i) {
        if (cells[size_t(i)].name == name)
            cells[size_t(i)].file.load(path(i), thumbnail, [this] { emit changed(); });
    }
}

// --- Four by four ---

namespace {
constexpr int columns = 4, titleHeight = 14;
}

CViewPlayBackPic::CViewPlayBackPic(const PagePictures& pictures)
    : CCuDialog(nullptr, Place::Page), pictures(pictures)
{
    SetBkColor(Theme::video);
    connect(&pictures, &PagePictures::changed, this, qOverload<>(&QWidget::update));
}

void CViewPlayBackPic::SetNote(const QString& text)
{
    note = text;
    update();
}

QRect CViewPlayBackPic::cell(int index) const
{
    const int column = index % columns, row = index / columns;
    const QPoint from(width() * column / columns, height() * row / columns);
    const QPoint to(width() * (column + 1) / columns, height() * (row + 1) / columns);
    return {from, to - QPoint(1, 1)};
}

void CViewPlayBackPic::paintEvent(QPaintEvent* event)
{
    CCuDialog::paintEvent(event);
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    QFont font = painter.font();
    font.setPixelSize(11);
    painter.setFont(font);
    for (int i = 0; i < pictures.count(); ++i) {
        const QRect place = cell(i).adjusted(1, 1, -1, -1);
        const QRect title(place.topLeft(), QSize(place.width(), titleHeight));
        painter.fillRect(title, QColor(Theme::bar));
        painter.setPen(QColor(Theme::text));
        painter.drawText(title, Qt::AlignCenter | Qt::TextSingleLine, pictures.name(i));
        const QRect room = place.adjusted(0, titleHeight, 0, 0);
        painter.fillRect(room, QColor(Theme::well));
        painter.drawImage(room, pictures.image(i));
    }
    if (pictures.count())
        return;
    static const QPixmap icon = LoadSkinImage(u"Empty_Record.png"_s);
    const QSize size = icon.deviceIndependentSize().toSize();
    painter.drawPixmap((width() - size.width()) / 2, height() / 2 - size.height() - 6, icon);
    font.setPixelSize(13);
    painter.setFont(font);
    const QRect words = rect().adjusted(20, height() / 2 + 4, -20, 0);
    painter.setPen(QColor(Theme::secondText));
    painter.drawText(words, Qt::AlignHCenter | Qt::TextWordWrap, note);
}

void CViewPlayBackPic::mouseDoubleClickEvent(QMouseEvent* event)
{
    for (int i = 0; i < pictures.count(); ++i) {
        if (cell(i).contains(event->position().toPoint()) && !pictures.image(i).isNull())
            emit enlarge(i);
    }
}
