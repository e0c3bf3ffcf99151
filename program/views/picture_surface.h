#pragma once

#include <QWidget>

#include "support/player/play_wnd.h"

/// Shows a picture, under a shade when something is wrong, with words that say what.
class PictureSurface : public QWidget
{
    Q_OBJECT

public:
    PictureSurface();

    enum class Note
    {
        None,
        Idle, ///< a dim camera
        Waiting,
        Trouble
    };
    /// The advice stands below the text, smaller.
    void say(Note note, const QString& text = {}, const QString& advice = {});
    const QString& said() const { return text; }
    bool hasTrouble() const { return note == Note::Trouble; }
    bool isWaiting() const { return note == Note::Waiting; }

protected:
    virtual bool hasPicture() const = 0;
    /// Covers the whole surface.
    virtual void drawPicture(QPainter& painter) const = 0;

    void paintEvent(QPaintEvent* event) override;

private:
    Note note = Note::Idle;
    QString text;
    QString advice;
};

/// Where a player shows its pictures. The last one stays until the next one comes.
class PlayerSurface : public PictureSurface
{
    Q_OBJECT

public:
    PlayerSurface();

    VxPlayWnd& pictures() { return window; }

protected:
    bool hasPicture() const override { return window.hasPicture(); }
    void drawPicture(QPainter& painter) const override { window.paint(painter); }

    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    VxPlayWnd window;
};
