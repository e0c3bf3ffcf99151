#pragma once

#include <QDialog>

struct EditionLanguageEntry;

/// Names the product, its version and its maker.
class CAboutDlg : public QDialog
{
    Q_OBJECT

public:
    CAboutDlg(const EditionLanguageEntry& edition, QWidget* parent);
};
