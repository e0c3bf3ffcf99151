#pragma once

#include <optional>
#include <vector>

#include <QPainter>

#include "program/controls/cu_dialog.h"

class CPngButton;

/// Writes the strip above a picture from left to right, as far as there is room.
class StripWriter
{
public:
    StripWriter(QPainter& painter, const QRect& room);

    void drawIcon(const QPixmap& icon);
    /// A recording is under way.
    void drawRecordingDot();
    void write(const QString& text, const QColor& colour);

    int room() const { return place.width(); }
    /// What a text takes with the gap behind it.
    int widthOf(const QString& text) const;

private:
    QPainter& painter;
    QRect place; ///< still free
};

/// A window of a WindowGrid: a strip with what is shown and buttons, and the picture below. It tells the grid
/// what the operator does with it.
class GridWindow : public CCuDialog
{
    Q_OBJECT

public:
    /// Takes over what shows the picture.
    explicit GridWindow(QWidget* picture);

    /// Whether it shows something, or is about to.
    virtual bool isPlaying() const = 0;
    virtual void SetSound(bool /*on*/) {}
    /// Colours the strip and makes the window's frame blink.
    virtual bool HasAlarm() const { return false; }

    /// The window's number, from 0, which it shows when it is empty.
    void SetIndex(int index);
    int index() const { return number; }
    void SetSelected(bool selected);
    void SetFullView(bool full) { fullView = full; }
    void ShowStrip(bool show);

signals:
    /// The operator turned to this window.
    void pressed();
    /// To fill the grid with it, or to take it back to its place.
    void enlarge();
    /// The operator dragged it to this place on the screen.
    void moved(QPoint screen);
    void channelChanged();
    /// From the menu, in full view.
    void toggleTitles();
    void toggleFullScreen();

protected:
    /// At the right end of the strip, behind those before.
    CPngButton* addButton(const QString& image);
    virtual void writeStrip(StripWriter& strip) const = 0;
    void updateStrip();
    bool isFullView() const { return fullView; }
    /// Of names in the strip.
    QColor nameColour() const;

    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    bool hasStrip() const { return stripShown && !collapsed; }
    void layOut();

    QWidget* const picture;
    std::vector<CPngButton*> buttons;
    int number = 0;
    bool isSelected = false;
    bool fullView = false;
    bool stripShown = true;
    bool collapsed = false; ///< the operator put the strip away
    std::optional<QPoint> dragStart;
    bool isDragged = false;
};
