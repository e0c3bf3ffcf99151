#pragma once

#include <QWidget>

#include "support/player/play_wnd.h"

/// Where live video appears. The last picture stays until the next one, under a shade when it is out of date,
/// with words that say why.
class VideoView : public QWidget
{
    Q_OBJECT

public:
    explicit VideoView(QWidget* parent = nullptr);

    VxPlayWnd* playWindow() { return &pictures; }

    enum class Note
    {
        None,
        Idle, ///< nothing is to be seen: a dim camera
        Waiting,
        Trouble
    };
    /// What is said over the picture, in one or two lines.
    void setNote(Note note, const QString& state = {}, const QString& advice = {});
    Note note() const { return kind; }

protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    VxPlayWnd pictures;
    Note kind = Note::Idle;
    QString state;
    QString advice;
};
