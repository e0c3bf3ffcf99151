#pragma once

#include <QEvent>

/// Messages for every window, shown or hidden. CCuDialog answers them.
inline constexpr auto ReloadTextsMessage =
    QEvent::Type(QEvent::User + 1326); ///< the interface language changed
inline constexpr auto ResetContentMessage =
    QEvent::Type(QEvent::User + 1329); ///< the platform's data is gone
void sendToAllWindows(QEvent::Type message);
