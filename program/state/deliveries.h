#pragma once

#include <functional>
#include <memory>
#include <vector>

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
    /// Whose end cuts a delivery short. The program's comes after the session's.
    enum class End
    {
        Session,
        Program
    };

    /// It is on its way as long as somebody keeps this. What takes longer than a moment has a name, by which
    /// the operator is asked before it is cut short: "Text message: A 12345".
    [[nodiscard]] std::shared_ptr<void> begin(const QString& name = {}, End end = End::Session);

    /// The names of what this end would cut short, in the order in which it was begun.
    QStringList names(End end) const;
    /// What the operator is asked before this end, and first what it would cut short.
    QString question(End end, quint32 text) const;

    /// Goes on once all that has no name has arrived or failed, or after five seconds; not without the
    /// context. What has a name isn't waited for: whoever sends it withdraws it, and tells that.
    void afterAll(QObject* context, std::function<void()> next) const;

signals:
    /// The session is about to end: whoever has something with a name keeps back what wasn't sent yet, and
    /// tells that. What was sent gets a delivery without a name: its answer is waited for.
    void withdrawn();

private:
    struct Delivery
    {
        QString name;
        End end;
        std::weak_ptr<void> kept;
    };
    bool isQuiet() const;

    std::vector<Delivery> begun; ///< also some that are over
    size_t enough = 0;           ///< how many may be begun before those are forgotten
};
