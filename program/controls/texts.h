#pragma once

#include <functional>

#include <QStringList>

/// A text of the interface language by its number, for any thread; empty when the language lacks it.
QString LoadText(quint32 number);

/// What is said in the language of the moment, each time anew. Names stay as they are.
class Words
{
public:
    Words() = default;
    Words(const QString& name) : words([name] { return name; }) {}
    Words(quint32 text) : words([text] { return LoadText(text); }) {}
    /// It may be called as long as the program runs: take copies, and nothing that a log-out ends.
    template <std::invocable Function>
    Words(Function words) : words(std::move(words))
    {
    }
    QString operator()() const { return words ? words() : QString(); }

private:
    std::function<QString()> words;
};

/// At most so many characters from the beginning; one that takes two places is not cut in half.
QString shortened(const QString& text, qsizetype longest);

/// The same, with "…" for what is missing.
QString elided(const QString& text, qsizetype longest);

/// For where thousands may come together: the first five lines, none of them endless, and how many more there
/// are. The lines need not go on after those.
QString inShort(const QStringList& lines, size_t all);

/// Makes a language file the interface language; false, and the old one stays, when it cannot be read.
/// Send ReloadTextsMessage (window_messages.h) afterwards, and the windows label themselves anew.
bool setLanguageFile(const QString& path);
