#pragma once

#include <functional>
#include <list>
#include <memory>

#include <QObject>
#include <QStringList>

/// What the operator has ordered or saved, and what is still on its way: to a vehicle, to the platform, into
/// a file. Whoever sends such a thing begins a delivery and keeps it until it knows how it ended:
///
///     request.start(send, [this, delivery = app.deliveries.begin()](KestriloResult result) { ... });
///
/// GUI thread.
class Deliveries : public QObject
{
    Q_OBJECT

public:
    /// It is on its way as long as somebody keeps this. What takes longer than a moment has a name, by which
    /// the operator is asked before the session ends without it: "Text message: A 12345".
    [[nodiscard]] std::shared_ptr<void> begin(const QString& name = {});

    /// The names of what is on its way, in the order in which it was begun.
    QStringList names() const;

    /// Goes on once all that has no name has arrived or failed, or after five seconds; not without the
    /// context. What has a name isn't waited for: whoever sends it withdraws it.
    void afterAll(QObject* context, std::function<void()> next) const;

private:
    struct Delivery
    {
        QString name;
        std::weak_ptr<void> kept;
    };
    bool isQuiet() const;

    std::list<Delivery> begun; ///< also some that are over
};
