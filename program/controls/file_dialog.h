#pragma once

#include <QFileDialog>

/// The file dialog in the program's language and look. It opens, saves and makes folders, and deletes
/// nothing. Filters and modes are those of QFileDialog.
class CFileDialogExtend : public QFileDialog
{
    Q_OBJECT

public:
    explicit CFileDialogExtend(QWidget* parent = nullptr);

    /// Asks where to save; the name comes without its ending. Empty when the operator changed their mind.
    QString chooseFileToSave(const QString& folder, const QString& name, const QString& suffix);

protected:
    /// Asks before a file is replaced.
    void accept() override;
    void showEvent(QShowEvent* event) override;

private:
    void keepFiles();
};
