#pragma once

#include <QApplication>
#include <QWidget>

/// The visible window, page or control of a class; null when there is none.
template <typename Widget>
Widget* visible()
{
    for (QWidget* widget : QApplication::allWidgets()) {
        if (auto found = qobject_cast<Widget*>(widget); found && found->isVisible())
            return found;
    }
    return nullptr;
}
