#pragma once

#include <optional>

#include <QLabel>
#include <QTimer>

#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"

/// Slides up from the lower right corner of the screen, stays five seconds, or as long as the mouse is over
/// it, and slides away. It never takes the focus. Failures share one note, and get their five seconds: other
/// notes replace each other, but wait for those, as those do for them. A mouse that only rests there holds
/// up nothing that waits.
class CDlgInfo : public CCuDialog
{
    Q_OBJECT

public:
    explicit CDlgInfo(Failures& failures);

    void ShowMessage(NoteKind kind, const QString& text);
    /// There are some that nobody has read.
    void TellFailures();
    /// The operator has read what is shown.
    void Close();

    /// Failures that nobody has read stay unread.
    void ResetContent() override;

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
    void display(NoteKind kind, const QString& text);
    void showFailures();
    /// Shows what waits, when what is shown had its time; false when nothing does.
    bool showNext();
    void goAway();
    void enter(Phase next);
    void tick();

    Failures& failures;
    size_t failuresShown = 0;                            ///< none while another note is shown
    std::optional<std::pair<NoteKind, QString>> waiting; ///< the latest note besides them
    QTimer gathering;                                    ///< of failures that come together

    QLabel* caption;
    QLabel* words;
    QLabel* picture;
    QString link; ///< opened by a click

    Phase phase = Phase::Rising;
    QPoint mouse;   ///< where it was when the note came, or last had its time
    int offset = 0; ///< pixels of the window above the bottom of the screen
    QTimer timer;
};
