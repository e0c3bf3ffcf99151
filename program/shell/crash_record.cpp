#include "program/shell/crash_record.h"

#include <array>
#include <csignal>
#include <cstdio>
#include <ctime>
#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QFileInfo>

#include "program/shell/program_version.h"
#include "support/base/files.h"

namespace {
// Filled in beforehand: after a crash neither memory nor Qt can be relied upon.
std::array<char, 1024> pathStart;
std::array<char, 64> heading;

/// Writes a number without the help of anything that might hang.
size_t appendNumber(char* text, long long number)
{
    std::array<char, 24> digits;
    size_t count = 0;
    do
        digits[count++] = char('0' + number % 10);
    while (number /= 10);
    for (size_t i = 0; i < count; ++i)
        text[i] = digits[count - 1 - i];
    return count;
}

void say(int file, const char* text)
{
    [[maybe_unused]] const ssize_t written = write(file, text, strlen(text));
}

/// Names the place of the crash, each function as library and offset, and lets the system end the program.
void record(int signal)
{
    std::array<char, pathStart.size() + 32> path{};
    size_t length = strlen(pathStart.data());
    memcpy(path.data(), pathStart.data(), length);
    length += appendNumber(path.data() + length, time(nullptr));
    memcpy(path.data() + length, ".dmp", 5);

    const int file = open(path.data(), O_WRONLY | O_CREAT | O_TRUNC, S_IRUSR | S_IWUSR);
    if (file >= 0) {
        std::array<char, 24> number{};
        appendNumber(number.data(), signal);
        say(file, heading.data());
        say(file, "\nsignal ");
        say(file, number.data());
        say(file, "\n");
        std::array<void*, 100> frames;
        backtrace_symbols_fd(frames.data(), backtrace(frames.data(), int(frames.size())), file);
        close(file);
    }
    raise(signal); // its usual effect is back in place
}
} // namespace

void InstallCrashRecord()
{
    const QByteArray program = QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName().toUtf8();
    const QByteArray start = QFile::encodeName(Folders::logs()) + '/' + program + '_';
    snprintf(pathStart.data(), pathStart.size(), "%s", start.constData());
    snprintf(heading.data(), heading.size(), "%s %s", program.constData(),
             GetFileVersionText().toUtf8().constData());
    void* frame = nullptr;
    backtrace(&frame, 1); // loads what it needs

    // An overflowing stack needs another one.
    static std::array<char, 64 * 1024> reserve;
    const stack_t stack{reserve.data(), 0, reserve.size()};
    sigaltstack(&stack, nullptr);

    struct sigaction action
    {
    };
    action.sa_handler = record;
    action.sa_flags = int(SA_ONSTACK | SA_RESETHAND | SA_NODEFER);
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT})
        sigaction(signal, &action, nullptr);
}
