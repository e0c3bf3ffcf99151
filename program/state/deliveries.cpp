#include "program/state/deliveries.h"

#include <algorithm>

#include <QDeadlineTimer>
#include <QTimer>

#include "program/controls/texts.h"

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

std::shared_ptr<void> Deliveries::begin(const QString& name, End end)
{
    if (begun.size() >= enough) { // rarely: an order may go to 20,000 vehicles
        std::erase_if(begun, [](const Delivery& delivery) { return delivery.kept.expired(); });
        enough = 2 * begun.size() + 100;
    }
    const auto kept = std::make_shared<bool>();
    begun.push_back({name, end, kept});
    return kept;
}

QStringList Deliveries::names(End end) const
{
    QStringList names;
    for (const Delivery& delivery : begun) {
        if (!delivery.kept.expired() && !delivery.name.isEmpty() && delivery.end <= end)
            names.append(delivery.name);
    }
    return names;
}

QString Deliveries::question(End end, quint32 text) const
{
    const QStringList cut = names(end);
    return cut.isEmpty()
               ? LoadText(text)
               : LoadText(2741) + u'\n' + inShort(cut, size_t(cut.size())) + u"\n\n"_s + LoadText(text);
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
