#pragma once

#include <QTimer>

#include "program/controls/cu_dialog.h"
#include "program/live/bottom_child_preview.h"

class CPngButton;
class QLabel;
class QVBoxLayout;

/// The pane below the live windows: tabs, and the list that they choose. Reduced to the tabs, it slides the
/// list out over the windows, where it stays while the mouse is near.
class CBottomPreview : public CCuDialog
{
    Q_OBJECT

public:
    explicit CBottomPreview(CDunmarrowApp& app);

    CBottomChildPreview& lists() { return *child; }

    /// Takes a list back at once that is out.
    void FinishSlide();

    /// Lets the bell ring, or not.
    void SetAlarm(bool alarm);

    void ReloadTexts() override;
    void ResetContent() override;

private:
    enum class Slide
    {
        None,
        Rising,
        Holding,
        Sinking
    };
    void followSettings();
    void select(int list);
    void enter(Slide next);
    void tick();
    bool isMouseNear() const;

    CDunmarrowApp& app;
    std::vector<CPngButton*> tabs; ///< in the order of CBottomChildPreview::List
    CBottomChildPreview* child;
    QWidget* strip;
    QLabel* bell;
    const QList<QIcon> bells;
    QVBoxLayout* column;

    bool expanded = true; ///< the lists have a place of their own
    Slide slide = Slide::None;
    QTimer sliding;
    int ticksAway = 0; ///< since the mouse left the list
};
