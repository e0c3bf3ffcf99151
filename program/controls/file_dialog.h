#pragma once

#include <QFileDialog>

/// The file dialog in the program's language. Filters and modes are those of QFileDialog.
class CFileDialogExtend : public QFileDialog
{
    Q_OBJECT

public:
    explicit CFileDialogExtend(QWidget* parent = nullptr);

protected:
    /// Asks before a file is replaced.
    void accept() override;
    void showEvent(QShowEvent* event) override;
};
