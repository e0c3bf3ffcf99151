#pragma once

#include <functional>
#include <vector>

#include <QTimer>

#include "program/state/alarm_linkage.h"

/// Lets what has an alarm blink eight times, one after the other, so that the operator can follow: the more
/// of them, the shorter the pauses. An alarm that comes again begins anew. Lives on the GUI thread.
class TreeBlinker : public QObject
{
    Q_OBJECT

public:
    TreeBlinker();

    void add(const TreeBlinkRequest& request);
    /// Ends the blinking of a device, or of everything.
    void clear(const DeviceId& device);
    void clear();
    bool isBlinking() const { return !entries.empty(); }
    bool isBlinking(const DeviceId& device) const;

signals:
    /// The alarm is to be shown, or for a moment not. The last time it is not.
    void shown(const TreeBlinkRequest& request, bool alarm);
    void ended(const TreeBlinkRequest& request);

private:
    struct Entry
    {
        TreeBlinkRequest request;
        int count = 0; ///< blinks so far
    };

    void blinkAfter(std::chrono::milliseconds pause);
    void blink();
    void clearIf(const std::function<bool(const TreeBlinkRequest&)>& which);

    std::vector<Entry> entries;
    size_t next = 0; ///< whose turn it is in this round
    std::chrono::milliseconds due{0};
    QTimer timer;
};
