#include "program/state/deliveries.h"

#include <QDeadlineTimer>
#include <QTimer>

using namespace std::chrono_literals;

static std::weak_ptr<void> onTheirWay;

std::shared_ptr<void> beginDelivery()
{
    auto all = onTheirWay.lock();
    if (!all)
        onTheirWay = all = std::make_shared<bool>();
    return all;
}

void afterDeliveries(QObject* context, std::function<void()> next)
{
    if (onTheirWay.expired())
        return next();
    auto timer = new QTimer(context);
    timer->callOnTimeout(context, [timer, next = std::move(next), longest = QDeadlineTimer(5s)] {
        if (!onTheirWay.expired() && !longest.hasExpired())
            return;
        timer->stop();
        timer->deleteLater();
        next();
    });
    timer->start(50ms);
}
