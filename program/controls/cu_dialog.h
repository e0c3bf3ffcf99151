#pragma once

#include <QDialog>

#include "program/controls/theme.h"

class QKeyEvent;

/// Base of the program's dialogs and pages. It never closes on Esc or Enter.
class CCuDialog : public QDialog
{
    Q_OBJECT

public:
    enum class Place
    {
        Window, ///< has a frame of its own
        Page    ///< lies inside its parent
    };
    explicit CCuDialog(QWidget* parent = nullptr, Place place = Place::Window);

    /// The ground of the whole dialog; Theme::ground unless set.
    void SetBkColor(const QColor& color);

    /// Sets every text of the dialog. Call it at the end of the constructor too.
    virtual void ReloadTexts() {}
    /// Empties what the dialog shows of the platform.
    virtual void ResetContent() {}
    /// The page is about to be shown or hidden by the tool bar.
    virtual void OnShowPage(bool /*shown*/) {}

    /// Sees each key pressed in the dialog before the control that has the focus, and keeps it from there by
    /// returning true, as it does with Esc and Enter. Override it for keys of a dialog's own.
    virtual bool PreTranslateMessage(QKeyEvent* key);

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QColor background = Theme::ground;
};
