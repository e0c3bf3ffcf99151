#include "program/controls/file_dialog.h"

#include <QFileInfo>
#include <QHeaderView>
#include <QPushButton>

#include "program/controls/texts.h"
#include "program/controls/theme.h"
#include "support/base/seam.h"
#include "support/base/text.h"

CFileDialogExtend::CFileDialogExtend(QWidget* parent) : QFileDialog(parent)
{
    setOption(DontUseNativeDialog);  // the desktop's own speaks the desktop's language
    setOption(DontConfirmOverwrite); // Qt's question speaks English
    setWindowTitle(LoadText(1272));
    setLabelText(LookIn, LoadText(1273));
    setLabelText(FileName, LoadText(1270));
    setLabelText(FileType, LoadText(1271));
    setLabelText(Accept, LoadText(1274));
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
        if (button->isDefault())
            Theme::setLook(button, Theme::Look::MainButton);
    }
}
