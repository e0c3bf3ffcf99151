#pragma once

#include <array>

#include "program/controls/cu_dialog.h"
#include "program/state/picture_pages.h"
#include "program/views/picture_file.h"

/// The pictures of a page, read from the day's folder as they arrive.
class PagePictures : public QObject
{
    Q_OBJECT

public:
    /// What the large picture says of itself.
    struct Source
    {
        QString channel;
        QDate date;
        QString folder;
    };
    void show(const Source& source, std::span<const DayPicture> pictures);
    /// A picture's file is there.
    void load(const QString& name);
    void clear() { show({}, {}); }

    int count() const { return shown; }
    const QString& name(int index) const { return cells[size_t(index)].name; }
    /// Small.
    const QImage& image(int index) const { return cells[size_t(index)].file.image(); }
    QString path(int index) const { return from.folder + u'/' + name(index); }
    const Source& source() const { return from; }

signals:
    void changed();

private:
    struct Cell
    {
        QString name;
        PictureFile file;
    };
    Source from;
    std::array<Cell, PicturePages::PageSize> cells;
    int shown = 0;
};

/// A page's pictures, four by four.
class CViewPlayBackPic : public CCuDialog
{
    Q_OBJECT

public:
    explicit CViewPlayBackPic(const PagePictures& pictures);

    /// What an empty page says.
    void SetNote(const QString& text);

signals:
    /// The operator wants to see it large.
    void enlarge(int index);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    QRect cell(int index) const;

    const PagePictures& pictures;
    QString note;
};
