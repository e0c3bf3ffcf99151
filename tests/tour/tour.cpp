/*
 * Drives the running program for the stops: it waits for conditions, signs in and saves pictures
 * of widgets. Waiting keeps events going, so the program works on meanwhile, and a wait or a save
 * that fails throws Failure. Pictures carry the language in their name, so both languages fit in
 * one folder.
 */
#include "tests/tour/tour.h"

#include <QDir>
#include <QPushButton>
#include <QScreen>
#include <QTest>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

void Tour::waitFor(const char* what, const std::function<bool()>& happened)
{
    constexpr int longest = 600'000; // on a busy machine
    if (!QTest::qWaitFor(happened, longest))
        throw Failure(std::string("waited in vain for ") + what);
}

void Tour::waitUntilStill(const char* what, QWidget& widget)
{
    QImage before;
    waitFor(what, [&] {
        QTest::qWait(300);
        // Keeps the new picture and compares it with the one before. The first is compared with an
        // empty image, so at least two are taken, 300 ms apart.
        const QImage last = std::exchange(before, widget.grab().toImage());
        return last == before;
    });
}

CMainFrame* Tour::signIn() const
{
    find<CLoginDlg>()->findChild<QPushButton*>()->click();
    CMainFrame* frame = find<CMainFrame>();
    frame->setGeometry(frame->screen()->geometry()); // there is no window manager to do it
    return frame;
}

QString Tour::picture(const QString& name, QWidget* widget) const
{
    QTest::qWait(200); // for what is still being drawn
    const QString language = app.settings.languageIndex == 0 ? u"zh"_s : u"en"_s;
    const QString path = QDir(folder).filePath(u"%1.%2.png"_s.arg(name, language));
    if (!widget->grab().save(path))
        throw Failure("cannot write " + path.toStdString());
    return QFileInfo(path).absoluteFilePath();
}

void Tour::pictureOfPopup(const QString& name, const std::function<void()>& open) const
{
    bool taken = false;
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, &watch, [&] {
        QWidget* popup = QApplication::activePopupWidget();
        if (!popup)
            popup = QApplication::activeModalWidget();
        if (!popup || !popup->isVisible())
            return;
        // Stopped first, because picture() handles events for 200 ms and the 50 ms timer would
        // fire again within it.
        watch.stop();
        picture(name, popup);
        popup->close();
        taken = true;
    });
    watch.start(50ms);
    // May block until the popup closes, so the timer must already run.
    open();
    waitFor(qPrintable(name), [&taken] { return taken; });
}
