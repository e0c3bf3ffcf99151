#pragma once

#include <functional>
#include <vector>

#include <QObject>

#include "program/controls/texts.h"

class OperationLog;

/// Words that are asked for again when the language changes. Names stay as they are.
class Words
{
public:
    Words() = default;
    Words(const QString& name) : words([name] { return name; }) {}
    Words(quint32 text) : words([text] { return LoadText(text); }) {}
    template <std::invocable Function>
    Words(Function words) : words(std::move(words))
    {
    }
    QString operator()() const { return words ? words() : QString(); }

private:
    std::function<QString()> words;
};

/// Something that the operator ordered and that was not done, or of which nobody knows whether it was.
struct Failure
{
    QString subject;                   ///< the vehicle, camera or file
    QString text;                      ///< what became of it: "Unsealing failed"
    Words subjectWords{}, textWords{}; ///< both in any language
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
    void reloadTexts();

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
