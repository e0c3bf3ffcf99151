#pragma once

#include <QLabel>
#include <QTimer>

#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"

/// Slides up from the lower right corner of the screen, stays five seconds, or as long as the mouse is over
/// it, and slides away. It never takes the focus.
class CDlgInfo : public CCuDialog
{
    Q_OBJECT

public:
    CDlgInfo();

    /// Replaces what is shown.
    void ShowMessage(NoteKind kind, const QString& text);
    void Close();

    void ResetContent() override { Close(); }

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    enum class Phase
    {
        Rising,
        Holding,
        Sinking
    };
    void enter(Phase next);
    void tick();

    QLabel* caption;
    QLabel* words;
    QLabel* picture;
    QString link; ///< opened by a click

    Phase phase = Phase::Rising;
    int offset = 0; ///< pixels of the window above the bottom of the screen
    QTimer timer;
};
