#pragma once

#include "program/controls/cu_dialog.h"
#include "support/records/log_rows.h"

class CGisMapPage;

/// A map that shows where a row of a log happened.
class CDlgLogMap : public CCuDialog
{
    Q_OBJECT

public:
    explicit CDlgLogMap(QWidget* parent);

    /// Shows the place instead of the one before. The window stays as it is, open or closed.
    void ShowPosition(const LogPosition& place);
    /// The same of a row that was clicked: twice opens the window, once moves the map only while it is open.
    void showClicked(const LogPosition& place, bool twice);

    void ReloadTexts() override;
    void ResetContent() override { close(); }

protected:
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    CGisMapPage* map = nullptr; ///< made when it is first shown
};
