#include "program/views/child_view.h"

#include <QCloseEvent>

void CChildView::addPage(int number, CPage* page)
{
    pages[number] = page;
    addWidget(page);
    connect(page, &CPage::toggleFullScreen, this, &CChildView::toggleFullScreen);
}

void CChildView::ShowPage(int number)
{
    CPage* chosen = pages.at(number);
    for (const auto& [other, page] : pages)
        page->OnShowPage(page == chosen);
    setCurrentWidget(chosen);
    emit pageShown(number);
}

void CChildView::ClosePages()
{
    for (const auto& [number, page] : pages)
        page->ClosePage();
}

void CChildView::closeEvent(QCloseEvent* event)
{
    event->ignore();
    // Later: the window that is being closed goes with it. It may be closed twice until then.
    const auto goBack = [this] {
        if (isWindow())
            emit toggleFullScreen();
    };
    QMetaObject::invokeMethod(this, goBack, Qt::QueuedConnection);
}
