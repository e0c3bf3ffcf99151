/*
 * Connects the program's seams for messages, file choice, opening and sound to real dialogs and
 * desktop services. provideDesktop only hands over the functions; the work happens when a seam is
 * called.
 */
#include "program/controls/desktop.h"

#include <QApplication>
#include <QDesktopServices>
#include <QFileInfo>
#include <QSoundEffect>
#include <QUrl>

#include "program/controls/file_dialog.h"
#include "program/controls/message_box.h"
#include "support/base/files.h"
#include "support/base/seam.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

void provideDesktop()
{
    showMessage.provide(MyMessageBox);
    askBeforeLeaving.provide(askAboutChanges);

    chooseFileToSave.provide([](const QString& suggestion, const QString& suffix) {
        CFileDialogExtend dialog(QApplication::activeWindow());
        dialog.setNameFilter(u"*.%1 (*.%1)"_s.arg(suffix));
        return dialog.chooseFileToSave(Folders::media(), suggestion, suffix);
    });

    openOnDesktop.provide([](const QString& pathOrUrl) {
        // An existing path wins over an address. It is made absolute because a file URL has no
        // working folder to start from.
        if (const QFileInfo file(pathOrUrl); file.exists())
            return QDesktopServices::openUrl(QUrl::fromLocalFile(file.absoluteFilePath()));
        // Addresses may come from the server: only web pages, nothing that would start a program.
        const QUrl url(pathOrUrl);
        return (url.scheme() == "http"_L1 || url.scheme() == "https"_L1) && QDesktopServices::openUrl(url);
    });

    playSound.provide([](const QString& path) {
        // One player serves all calls, so a new sound cuts off the last, and an empty path merely
        // stops it.
        static const auto sound = new QSoundEffect(qApp); // made late: it looks for devices
        sound->stop();
        if (path.isEmpty())
            return;
        sound->setSource(QUrl::fromLocalFile(path));
        sound->play();
    });
}
