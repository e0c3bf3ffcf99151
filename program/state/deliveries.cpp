#include "program/state/deliveries.h"

#include <algorithm>

#include <QDeadlineTimer>
#include <QTimer>

using namespace std::chrono_literals;

std::shared_ptr<void> Deliveries::begin(const QString& name)
{
    begun.remove_if([](const Delivery& delivery) { return delivery.kept.expired(); });
    const auto kept = std::make_shared<bool>();
    begun.push_back({name, kept});
    return kept;
}

QStringList Deliveries::names() const
{
    QStringList names;
    for (const Delivery& delivery : begun) {
        if (!delivery.kept.expired() && !delivery.name.isEmpty())
            names.append(delivery.name);
    }
    return names;
}

bool Deliveries::isQuiet() const
{
    return std::ranges::all_of(
        begun, [](const Delivery& delivery) { return delivery.kept.expired() || !delivery.name.isEmpty(); });
}

void Deliveries::afterAll(QObject* context, std::function<void()> next) const
{
    if (isQuiet())
        return next();
    auto timer = new QTimer(context);
    timer->callOnTimeout(context, [this, timer, next = std::move(next), longest = QDeadlineTimer(5s)] {
        if (!isQuiet() && !longest.hasExpired())
            return;
        timer->stop();
        timer->deleteLater();
        next();
    });
    timer->start(50ms);
}
