#pragma once

#include <functional>

#include <QString>

#include "support/base/export.h"

/// A way out of the program that its owner provides and tests replace.
template <typename Signature>
class Seam;

template <typename Result, typename... Arguments>
class Seam<Result(Arguments...)>
{
public:
    using Function = std::function<Result(Arguments...)>;

    /// Does nothing until somebody provides it.
    Result operator()(Arguments... arguments) const
    {
        return function ? function(std::move(arguments)...) : Result();
    }

    /// Sets the function and returns the one before.
    Function provide(Function next) { return std::exchange(function, std::move(next)); }

private:
    Function function;
};

/// Opens a web page, a document or a folder in the desktop's own program; false when there is none.
extern BASE_EXPORT Seam<bool(const QString& pathOrUrl)> openOnDesktop;
/// Plays a sound file once, without waiting; an empty path ends the one that plays.
extern BASE_EXPORT Seam<void(const QString& path)> playSound;

/// Asks the operator where to save a file of that ending, and in what name; empty when they changed their mind.
extern BASE_EXPORT Seam<QString(const QString& suggestion, const QString& suffix)> chooseFileToSave;

enum class MessageKind
{
    Notice,
    Question
};
/// Shows a message and waits for its answer: true for OK, false for Cancel or a dismissed message.
extern BASE_EXPORT Seam<bool(const QString& text, const QString& caption, MessageKind kind)> showMessage;
