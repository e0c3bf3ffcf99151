#include "program/controls/file_dialog.h"

#include <QAction>
#include <QFileIconProvider>
#include <QFileInfo>
#include <QHeaderView>
#include <QListView>
#include <QPushButton>
#include <QShortcut>

#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "support/base/seam.h"
#include "support/base/text.h"

using namespace Qt::StringLiterals;

namespace {
/// The theme's: the desktop has a picture of its own for each kind of file. Any thread may ask.
class FileIcons : public QFileIconProvider
{
public:
    QIcon icon(const QFileInfo& info) const override
    {
        return info.isRoot() ? drive : info.isDir() ? folder : file;
    }
    using QFileIconProvider::icon;

private:
    const QIcon drive = icon(Drive), folder = icon(Folder), file = icon(File);
};
} // namespace

CFileDialogExtend::CFileDialogExtend(QWidget* parent) : QFileDialog(parent)
{
    setOption(DontUseNativeDialog);  // the desktop's own speaks the desktop's language
    setOption(DontConfirmOverwrite); // Qt's question speaks English
    setWindowTitle(LoadText(1272));
    setLabelText(LookIn, LoadText(1273));
    setLabelText(FileName, LoadText(1270));
    setLabelText(FileType, LoadText(1271));
    setLabelText(Accept, LoadText(1274));
    static const auto icons = new FileIcons; // outlives the thread that reads folders
    setIconProvider(icons);
    auto places = findChild<QListView*>(u"sidebar"_s);
    places->setIconSize({18, 18}); // else some of them are larger
    places->setMinimumWidth(110);
    keepFiles();
}

/// Qt's dialog also deletes, renames and moves whole folders.
void CFileDialogExtend::keepFiles()
{
    for (const auto& name : {u"listView"_s, u"treeView"_s}) {
        auto view = findChild<QAbstractItemView*>(name);
        view->setDragDropMode(QAbstractItemView::NoDragDrop);
        view->setEditTriggers(QAbstractItemView::NoEditTriggers);
    }
    for (const auto& name : {u"qt_delete_action"_s, u"qt_rename_action"_s})
        findChild<QAction*>(name)->setVisible(false);
    for (QShortcut* shortcut : findChildren<QShortcut*>()) {
        if (shortcut->key() == QKeySequence::Delete)
            shortcut->setEnabled(false);
    }
}

QString CFileDialogExtend::chooseFileToSave(const QString& folder, const QString& name, const QString& suffix)
{
    setAcceptMode(AcceptSave);
    setDefaultSuffix(suffix);
    setDirectory(folder);
    selectFile(safeFileName(name) + u'.' + suffix);
    return exec() == Accepted ? selectedFiles().value(0) : QString();
}

void CFileDialogExtend::accept()
{
    const QFileInfo file(selectedFiles().value(0));
    if (acceptMode() == AcceptSave && file.isFile() &&
        !showMessage(fillText(LoadText(1415), {file.fileName()}), windowTitle(), MessageKind::Question))
        return;
    QFileDialog::accept();
}

void CFileDialogExtend::showEvent(QShowEvent* event)
{
    QFileDialog::showEvent(event);
    setLabelText(Reject, LoadText(894)); // setAcceptMode() makes a new button
    for (auto header : findChildren<QHeaderView*>())
        header->setSectionResizeMode(QHeaderView::ResizeToContents);
    for (QPushButton* button : findChildren<QPushButton*>()) {
        button->setIcon({}); // the desktop's
        if (button->isDefault())
            Theme::setLook(button, Theme::Look::MainButton);
    }
}
