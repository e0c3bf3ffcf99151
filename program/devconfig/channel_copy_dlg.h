#pragma once

#include <vector>

#include <QDialog>

class QCheckBox;
class QGroupBox;

/// Asks to which other items the shown one is to be copied.
class CChannelCopyDlg : public QDialog
{
    Q_OBJECT

public:
    /// Opens just below the button that was pressed.
    CChannelCopyDlg(const QStringList& names, int current, QWidget* button);

    /// Indexes without the current one.
    std::vector<int> chosen() const;

private:
    bool areAllChosen() const;

    const int count;
    const int current;
    QGroupBox* group;
    QCheckBox* all;
};
