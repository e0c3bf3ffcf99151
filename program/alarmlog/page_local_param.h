#pragma once

#include <vector>

#include "program/views/popup_window.h"
#include "program/views/settings_page.h"

class QLabel;
class QStackedWidget;
class QTreeWidget;
class QTreeWidgetItem;

/// The administration window: a tree of pages at the left, the chosen page at the right.
class CPageLocalParam : public PopupWindow
{
    Q_OBJECT

public:
    explicit CPageLocalParam(QWidget* parent);

    /// Adds a page below the group of that text, which is made when there is none; both numbers are those of
    /// texts. Without a page the title is listed as one that does not exist yet.
    void addPage(quint32 group, quint32 title, SettingsPage* page);
    SettingsPage* shownPage() const;
    void SelectPage(const SettingsPage* page);
    /// Before the user signs out: closes without a question.
    void ClosePage();

    void ReloadTexts() override;
    void ResetContent() override { ClosePage(); }

signals:
    /// Another page is shown, or none any more.
    void pageChanged();

protected:
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    struct Entry
    {
        quint32 title;
        SettingsPage* page; ///< null when it does not exist yet
        QTreeWidgetItem* item;
        bool loaded = false; ///< since the window was opened
    };

    void showPageOf(const QTreeWidgetItem* item);
    void leave();

    QTreeWidget* tree;
    QLabel* title;
    QStackedWidget* stack;
    std::vector<Entry> entries;
};
