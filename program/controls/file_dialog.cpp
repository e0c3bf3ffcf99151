#include "program/controls/file_dialog.h"

#include <QHeaderView>
#include <QPushButton>

#include "program/controls/texts.h"
#include "program/controls/theme.h"

CFileDialogExtend::CFileDialogExtend(QWidget* parent) : QFileDialog(parent)
{
    setOption(DontUseNativeDialog); // the desktop's own speaks the desktop's language
    setWindowTitle(LoadText(1272));
    setLabelText(LookIn, LoadText(1273));
    setLabelText(FileName, LoadText(1270));
    setLabelText(FileType, LoadText(1271));
    setLabelText(Accept, LoadText(1274));
    setLabelText(Reject, LoadText(894));
}

void CFileDialogExtend::showEvent(QShowEvent* event)
{
    QFileDialog::showEvent(event);
    for (auto header : findChildren<QHeaderView*>())
        header->setSectionResizeMode(QHeaderView::ResizeToContents);
    for (QPushButton* button : findChildren<QPushButton*>()) {
        if (button->isDefault())
            Theme::setLook(button, Theme::Look::MainButton);
    }
}
