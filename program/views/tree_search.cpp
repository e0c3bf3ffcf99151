/*
 * Searches a tree by name through the functions it is given in tree. search() asks for the
 * matches, selects the first at once and, when there are several, offers them all in a list below
 * the text. The button and onEnter() both lead there. Choosing from the list selects that item by
 * its id and moves the focus to the tree.
 */
#include "program/views/tree_search.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QStandardItemModel>

#include "program/controls/png_button.h"
#include "program/controls/statics.h"
#include "program/controls/texts.h"

using namespace Qt::StringLiterals;

TreeSearch::TreeSearch(Tree searched)
    : tree(std::move(searched)),
      text(new QLineEdit),
      button(new CPngButton),
      nothingFound(new CColorStatic),
      matches(new QCompleter(new QStandardItemModel(this), this))
{
    button->SetPngImage(u"BtSerach.png"_s);
    Theme::setLook(nothingFound, Theme::Look::Error);
    nothingFound->SetBkColor(Theme::well);
    nothingFound->setContentsMargins(8, 4, 8, 4);
    nothingFound->hide();
    auto row = new QHBoxLayout;
    row->setContentsMargins(6, 6, 6, 6);
    row->setSpacing(4);
    row->addWidget(text);
    row->addWidget(button);
    auto column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addLayout(row);
    column->addWidget(nothingFound);

    // Attached as a plain widget rather than with QLineEdit::setCompleter(), so typing doesn't
    // open the list; only complete() in search() does. It is unfiltered because the model holds
    // nothing but matches.
    matches->setWidget(text);
    matches->setCompletionMode(QCompleter::UnfilteredPopupCompletion);
    connect(matches, qOverload<const QModelIndex&>(&QCompleter::activated), this,
            [this](const QModelIndex& match) {
                tree.select(match.data(Qt::UserRole).toString());
                tree.view->setFocus();
            });
    connect(button, &CPngButton::clicked, this, &TreeSearch::search);
    connect(text, &QLineEdit::textChanged, nothingFound, &QWidget::hide);
    // Otherwise Enter would choose one of the matches of the text before.
    connect(text, &QLineEdit::textEdited, matches->popup(), &QWidget::hide);
    ReloadTexts();
}

void TreeSearch::ReloadTexts()
{
    text->setPlaceholderText(LoadText(tree.hint));
    button->setToolTip(LoadText(260));
    nothingFound->setText(LoadText(tree.nothingFound));
}

void TreeSearch::ResetContent()
{
    text->clear();
    nothingFound->hide();
    static_cast<QStandardItemModel*>(matches->model())->clear();
}

// True means that the text had the focus, even if it was blank and search() did nothing.
bool TreeSearch::onEnter()
{
    if (!text->hasFocus())
        return false;
    search();
    return true;
}

void TreeSearch::search()
{
    const QString wanted = text->text().trimmed();
    if (wanted.isEmpty())
        return;
    constexpr int mostMatches = 200;
    const std::vector<Match> found = tree.find(wanted, mostMatches);
    // Set on each search, so a note from an earlier one goes away when there are matches.
    nothingFound->setVisible(found.empty());
    if (found.empty())
        return;
    tree.select(found.front().id);
    // A single match is already selected and needs no list.
    if (found.size() == 1)
        return;

    auto list = static_cast<QStandardItemModel*>(matches->model());
    list->clear();
    for (const Match& match : found) {
        auto item = new QStandardItem(match.name);
        // The id travels with the row, since two items may share a name.
        item->setData(match.id, Qt::UserRole);
        list->appendRow(item);
    }
    matches->complete();
}
