#pragma once

#include <functional>
#include <vector>

#include <QObject>
#include <QString>

#include "support/base/background.h"

/// The positions of a recorded drive and their addresses, which are looked up only on request. Every list
/// that shows them shares one of these. Lives on the GUI thread.
class TrackAddresses : public QObject
{
    Q_OBJECT

public:
    /// Finds the address of a place, in signed degrees; blocks, and runs in the background. Empty: there is
    /// none.
    using Find = std::function<QString(double lng, double lat)>;
    explicit TrackAddresses(Find find) : find(std::move(find)) {}

    struct Position
    {
        qint64 time = 0; ///< microseconds since 1970
        double lng = 0;
        double lat = 0;
        bool isValid = false;
    };
    /// Another drive.
    void clear();
    /// More of the drive has come. Their addresses are looked up too if the others are at this moment.
    void add(const std::vector<Position>& more);
    const std::vector<Position>& positions() const { return all; }
    /// Whether more is on its way: until then nobody exports the drive, or a file would lack the rest.
    void setArriving(bool next);
    bool isArriving() const { return arriving; }
    /// Empty until it was looked up; then the address, or why there is none.
    QString address(int row) const
    {
        return size_t(row) < addresses.size() ? addresses[size_t(row)] : QString();
    }

    void start();
    /// What was found stays; start() goes on behind it.
    void stop();
    bool isRunning() const { return running; }

signals:
    void cleared();
    void added();
    /// The addresses of these rows have come.
    void found(int first, int last);
    void runningChanged();
    void arrivingChanged();

private:
    void lookUp();
    void setRunning(bool next);

    const Find find;
    std::vector<Position> all;
    std::vector<QString> addresses; ///< of the first ones, as far as they were looked up
    bool running = false;
    bool arriving = false;
    BackgroundRequest request;
};
