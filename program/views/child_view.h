#pragma once

#include <map>

#include <QStackedWidget>

#include "program/views/page.h"

/// Holds the pages of the main window and shows one of them.
class CChildView : public QStackedWidget
{
    Q_OBJECT

public:
    using QStackedWidget::QStackedWidget;

    /// Takes the page over. The first one is shown.
    void addPage(int number, CPage* page);
    void ShowPage(int number);
    CPage* page(int number) const { return pages.at(number); }
    CPage* shownPage() const { return static_cast<CPage*>(currentWidget()); }
    void ClosePages();

signals:
    void pageShown(int number);
    void toggleFullScreen();

protected:
    /// Only as a window of its own, which covers the screen: goes back into the main window.
    void closeEvent(QCloseEvent* event) override;

private:
    std::map<int, CPage*> pages;
};
