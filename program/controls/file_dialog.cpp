#include "program/controls/file_dialog.h"

#include "program/controls/texts.h"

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
