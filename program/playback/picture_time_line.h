#pragma once

#include <set>

#include <QWidget>

#include "program/state/picture_pages.h"

/// The hours of a day with a bar for each page of pictures: bright when the strip shows it, dark while its
/// first picture is still to come.
class CPicTimerPlayBack : public QWidget
{
    Q_OBJECT

public:
    explicit CPicTimerPlayBack(const PicturePages& pages);

    /// The name of the channel.
    void SetTitle(const QString& title);
    /// The first picture of a page is there.
    void SetReady(int page);
    /// Forgets which pages are ready.
    void ClearReady();
    /// The mouse is over a page, here or in the strip; -1 for none.
    void SetHovered(int page);

signals:
    void picked(int page);
    void hovered(int page);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    int x(QTime time) const;
    QRect bar(int page) const;
    int pageAt(QPoint point) const;

    const PicturePages& pages;
    QString title;
    std::set<int> ready;
    int hoveredPage = -1;
};
