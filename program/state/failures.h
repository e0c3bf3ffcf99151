#pragma once

#include <vector>

#include <QObject>

#include "program/controls/texts.h"

class OperationLog;

/// Something that the operator ordered and that was not done, or of which nobody knows whether it was.
struct Failure
{
    Words subject; ///< the vehicle, camera or file
    Words text;    ///< what became of it: "Unsealing failed"
};

/// The first of them and how many more there are, for a note.
QString inShort(const std::vector<Failure>& failures);

/// Failures that no open window tells: each is a row of the local log, and is kept until somebody has read
/// it, in a note or, after the session's end, on the login window. GUI thread.
class Failures : public QObject
{
    Q_OBJECT

public:
    explicit Failures(OperationLog& log) : log(log) {}

    /// What became of it, and the reason where there is more to say.
    void tell(const Words& subject, const Words& text, const Words& reason = {});

    /// In the order in which they were told.
    const std::vector<Failure>& unread() const { return failures; }
    /// The operator has seen these many, from the first on.
    void markRead(size_t count);

signals:
    void told();

private:
    OperationLog& log;
    std::vector<Failure> failures;
};
