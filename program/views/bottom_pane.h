#pragma once

#include <QTimer>

#include "program/controls/cu_dialog.h"
#include "program/state/dunmarrow_app.h"

class CPngButton;
class QHBoxLayout;
class QStackedWidget;
class QVBoxLayout;

/// The pane below the windows of a page: tabs, and what they choose. Reduced to the tabs by the setting
/// ShowBottom, it slides that out over the windows, where it stays while the mouse is near.
class BottomPane : public CCuDialog
{
    Q_OBJECT

public:
    BottomPane(CDunmarrowApp& app, QStackedWidget* contents, int height);

    /// Takes back at once what is out.
    void FinishSlide();

protected:
    /// For the next page of the contents. The first one is chosen.
    CPngButton* addTab();
    /// Below the contents while these have a place of their own.
    void addStrip(QWidget* strip);

    CDunmarrowApp& app;

private:
    enum class Slide
    {
        None,
        Rising,
        Holding,
        Sinking
    };
    void followSettings();
    void select(int tab);
    void enter(Slide next);
    void tick();
    bool isMouseNear() const;

    const int expandedHeight;
    std::vector<CPngButton*> tabs;
    QStackedWidget* const contents;
    QHBoxLayout* tabRow;
    QWidget* strip = nullptr;
    QVBoxLayout* column;

    bool expanded = true; ///< the contents have a place of their own
    Slide slide = Slide::None;
    QTimer sliding;
    int ticksAway = 0; ///< since the mouse left the contents
};
