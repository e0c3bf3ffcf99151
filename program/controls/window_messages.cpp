#include "program/controls/window_messages.h"

#include <QApplication>
#include <QPointer>
#include <QWidget>

void sendToAllWindows(QEvent::Type message)
{
    QList<QPointer<QWidget>> widgets;
    for (QWidget* widget : QApplication::allWidgets())
        widgets.append(widget);
    for (const QPointer<QWidget>& widget : widgets) {
        QEvent event(message);
        if (widget) // an earlier one may have deleted it
            QCoreApplication::sendEvent(widget, &event);
    }
}
