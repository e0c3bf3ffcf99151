/*
 * Lets dialogs see key presses before the control with the focus does, and paints their ground.
 * One event filter on the application serves every CCuDialog: it walks from the receiver up to its
 * window and asks each dialog on the way until one returns true. The dialogs also turn two of the
 * program's messages into calls of ReloadTexts and ResetContent.
 */
#include "program/controls/cu_dialog.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QPointer>

#include "program/controls/window_messages.h"

namespace {

/// Shows each key press to the dialogs around the control that has the focus, the innermost first.
class KeyFilter : public QObject
{
public:
    using QObject::QObject;

    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        // An open menu or drop-down list needs Esc and Enter itself.
        if (event->type() != QEvent::KeyPress || !receiver->isWidgetType() ||
            QApplication::activePopupWidget())
            return false;
        for (auto widget = static_cast<QWidget*>(receiver); widget; widget = widget->parentWidget()) {
            auto dialog = qobject_cast<CCuDialog*>(widget);
            if (dialog && dialog->PreTranslateMessage(static_cast<QKeyEvent*>(event)))
                return true;
            // The walk stays within one window: a parent dialog in another window is not asked.
            if (widget->isWindow())
                break;
        }
        return false;
    }
};

} // namespace

CCuDialog::CCuDialog(QWidget* parent, Place place) : QDialog(parent)
{
    if (place == Place::Page)
        setWindowFlags(Qt::Widget);
    // Qt then clears nothing beforehand, so paintEvent must fill all of the exposed area.
    setAttribute(Qt::WA_OpaquePaintEvent);

    // The filter dies with the application object; the pointer is then null instead of dangling.
    static QPointer<KeyFilter> filter;
    if (!filter) {
        filter = new KeyFilter(qApp);
        qApp->installEventFilter(filter);
    }
}

void CCuDialog::SetBkColor(const QColor& color)
{
    background = color;
    update();
}

bool CCuDialog::PreTranslateMessage(QKeyEvent* key)
{
    return key->key() == Qt::Key_Escape || key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
}

bool CCuDialog::event(QEvent* event)
{
    if (event->type() == ReloadTextsMessage)
        ReloadTexts();
    else if (event->type() == ResetContentMessage)
        ResetContent();
    return QDialog::event(event);
}

void CCuDialog::paintEvent(QPaintEvent* event)
{
    QPainter(this).fillRect(event->rect(), background);
}
