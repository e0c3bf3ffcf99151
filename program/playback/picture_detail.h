#pragma once

#include "program/playback/picture_view.h"

class CPngButton;

/// One picture of a page, large, beside a list of them all.
class CViewPlayBackPicDetail : public CCuDialog
{
    Q_OBJECT

public:
    explicit CViewPlayBackPicDetail(const PagePictures& pictures);

    void ShowPicture(int index);
    int current() const { return chosen; }
    /// The picture on top of the list.
    int firstRow() const { return first; }

    void ReloadTexts() override;

signals:
    /// Back to the whole page.
    void closed();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    static constexpr int Rows = 4;
    void choose(int index);
    void scroll(int rows);
    void openOnDesktop();
    QRect listArea() const;
    QRect row(int number) const;
    const QImage& picture() const;
    QRect pictureRect() const;
    void drawPicture(QPainter& painter) const;
    void drawList(QPainter& painter) const;

    const PagePictures& pictures;
    int chosen = 0;
    int first = 0;
    PictureFile whole; ///< the picture chosen
    CPngButton* up;
    CPngButton* down;
    CPngButton* all;
    CPngButton* open;
};
