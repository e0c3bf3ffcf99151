#pragma once

#include <map>

#include <QTimer>

#include "program/controls/cu_dialog.h"
#include "program/playback/picture_time_line.h"
#include "program/views/picture_file.h"

class CPngButton;

/// The pages of a day's pictures, each by its first picture, above the hours of the day. A click on a page in
/// either chooses it.
class CPicPlayBackBtm : public CCuDialog
{
    Q_OBJECT

public:
    CPicPlayBackBtm();

    const PicturePages& pages() const { return day; }
    /// The day's pictures, of a channel of that name. They lie in this folder as soon as they are there.
    void SetPictures(const QString& channel, const QString& folder, std::vector<DayPicture> pictures);
    /// A picture's file is there.
    void SetReady(const QString& name);

signals:
    void pagePicked(int page);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    void scroll(int pages);
    void slideOn();
    void pick(int page);
    void loadPictures();
    void showPages();
    QRect cell(int page) const;
    int pageAt(QPoint point) const;
    void drawCell(QPainter& painter, int page) const;

    PicturePages day;
    QString folder;
    std::set<int> ready;                 ///< pages whose first picture is there
    std::map<int, PictureFile> pictures; ///< of the pages shown
    CPngButton* earlier;
    CPngButton* later;
    CPicTimerPlayBack* timeLine;
    int hovered = -1;
    int slid = 0; ///< pixels that the cells are still to move
    QTimer sliding;
};
