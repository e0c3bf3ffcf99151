#pragma once

#include <vector>

#include <QVBoxLayout>

#include "program/views/popup_window.h"
#include "program/views/settings_page.h"

class QLabel;
class QScrollArea;
class QStackedWidget;
class QTreeWidget;
class QTreeWidgetItem;

/// A window for settings: a tree of pages at the left, the chosen page at the right. A page that is larger
/// than its place scrolls.
class SettingsWindow : public PopupWindow
{
    Q_OBJECT

public:
    explicit SettingsWindow(QWidget* parent);

    /// Adds a page below the group of that text, which is made when there is none; both numbers are those of
    /// texts.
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
    /// Whether all pages agree that the window closes; the first that does not is shown.
    bool mayLeave();
    /// Drops what the pages hold; they load anew when they are shown next.
    void leave();
    /// Loads the chosen page if that is still to be done.
    void showChosen();
    /// What stands below the page.
    void addFoot(QLayout* foot) { right->addLayout(foot); }
    /// In the order of the tree.
    std::vector<SettingsPage*> pages() const;

    /// Tab goes through the fields in their order, then to the buttons, then to the rows that were found.
    bool focusNextPrevChild(bool next) override;
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    struct Entry
    {
        quint32 title;
        SettingsPage* page;
        QScrollArea* place; ///< in which the page scrolls
        QTreeWidgetItem* item;
        bool loaded = false; ///< since the window was opened
    };

    void showPageOf(const QTreeWidgetItem* item);

    QTreeWidget* tree;
    QLabel* title;
    QStackedWidget* stack;
    QVBoxLayout* right;
    std::vector<Entry> entries;
};
