#pragma once

#include <functional>
#include <memory>

class QObject;

// Changes that the operator has made and that are on their way to the platform. They need the session: it
// ends after them. The GUI thread calls these.

/// A change is on its way as long as somebody keeps this.
std::shared_ptr<void> beginDelivery();

/// Goes on once all has arrived or failed, or after five seconds; not without the context.
void afterDeliveries(QObject* context, std::function<void()> next);
