#pragma once

#include "program/views/page.h"

class CPngButton;
class QLabel;

/// The bar above what a page shows. On the live page and that of the recordings it has tabs, which choose
/// what stands beside the video, or in its place.
class CTopTitleDlg : public CCuDialog
{
    Q_OBJECT

public:
    explicit CTopTitleDlg(CPage::Number page);

    void SetTitle(const QString& text);
    /// What is shown now, counted from 1 in the order of the tabs; 0 for none.
    void SetMode(int mode);

    void ReloadTexts() override;

signals:
    /// Another tab was pressed. Answer with SetMode() once the page has followed.
    void modeChosen(int mode);

private:
    struct Tab
    {
        CPngButton* button;
        quint32 text;
    };
    QLabel* title;
    std::vector<Tab> tabs;
    int mode = 0;
};
