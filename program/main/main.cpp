#include <cstdlib>

#include <malloc.h>

#include <QApplication>

#include "program/controls/desktop.h"
#include "program/controls/theme.h"
#include "program/shell/crash_record.h"
#include "program/shell/shutdown_signal.h"
#include "program/shell/single_instance.h"
#include "program/shell/window_sequence.h"
#include "support/player/vxplay.h"

static int run(int argc, char* argv[])
{
    QApplication application(argc, argv);
    InstallCrashRecord();
    SingleInstance instance;
    if (!instance.claim())
        return 0;

    Theme::apply();
    provideDesktop();
    VxPlayInitPlayLib();
    CDunmarrowApp app;
    WindowSequence windows(app);
    QObject::connect(&windows, &WindowSequence::ended, &application, [] { QApplication::exit(); });
    const ShutdownSignal shutdown;
    QObject::connect(&shutdown, &ShutdownSignal::received, &windows, &WindowSequence::endAtOnce);
    QObject::connect(&instance, &SingleInstance::startedAgain, &windows, &WindowSequence::raise);
    return QApplication::exec();
}

int main(int argc, char* argv[])
{
    // Many threads take and free pictures: with an arena for each, memory that was freed stays and grows by
    // the hour.
    mallopt(M_ARENA_MAX, 4);
    // Threads that still wait for a server that never answers must not see the program's constants go.
    std::quick_exit(run(argc, argv));
}
