#include "support/base/seam.h"

Seam<bool(const QString&)> openOnDesktop;
Seam<void(const QString&)> playSound;
Seam<bool(const QString&, const QString&, MessageKind)> showMessage;
Seam<QString(const QString&, const QString&)> chooseFileToSave;
