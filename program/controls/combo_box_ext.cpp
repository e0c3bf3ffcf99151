/*
 * Offers the entries that contain the typed text, through a completer of its own. Each edit
 * restarts a timer; when it runs out, offerMatches filters and shows the popup, and picking a
 * match there sets the index of the combo box. chosen() settles which entry the text in the field
 * means, and the event filter serves both lists with tooltips.
 */
#include "program/controls/combo_box_ext.h"

#include <QAbstractItemView>
#include <QAbstractProxyModel>
#include <QCompleter>
#include <QHelpEvent>
#include <QLineEdit>
#include <QToolTip>

using namespace std::chrono_literals;

CComboBoxExt::CComboBoxExt(QWidget* parent) : QComboBox(parent), matches(new QCompleter(model(), this))
{
    setEditable(true);
    setInsertPolicy(NoInsert);
    setCompleter(nullptr); // its own offers nothing but beginnings
    setMaxVisibleItems(20);
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(20);

    matches->setWidget(lineEdit());
    matches->setCaseSensitivity(Qt::CaseInsensitive);
    matches->setFilterMode(Qt::MatchContains);
    matches->setMaxVisibleItems(20);
    connect(matches, qOverload<const QModelIndex&>(&QCompleter::activated), this,
            [this](const QModelIndex& match) {
                const auto filtered = static_cast<const QAbstractProxyModel*>(matches->completionModel());
                // The match counts its row in the filtered list: the third match may be row 40 of
                // the combo box.
                setCurrentIndex(filtered->mapToSource(match).row());
                setEditText(itemText(currentIndex()));
            });

    pause.setSingleShot(true);
    pause.setInterval(800ms);
    pause.callOnTimeout(this, &CComboBoxExt::offerMatches);
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] { pause.start(); });
    for (QAbstractItemView* list : {view(), matches->popup()})
        list->viewport()->installEventFilter(this);
}

int CComboBoxExt::chosen() const
{
    const int index = currentIndex(); // of several with one name it is the one that was picked
    // If rows 3 and 7 share a name and 7 was picked, this gives 7, where findText would give 3.
    // Once the text differs from the current entry, the search decides.
    return index >= 0 && itemText(index) == currentText()
               ? index
               : findText(currentText(), Qt::MatchExactly | Qt::MatchCaseSensitive);
}

void CComboBoxExt::offerMatches()
{
    matches->setCompletionPrefix(currentText());
    // An empty field would match everything, and the focus may have moved on during the pause.
    if (!currentText().isEmpty() && matches->completionCount() && lineEdit()->hasFocus())
        matches->complete();
    else
        matches->popup()->hide();
}

bool CComboBoxExt::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return QComboBox::eventFilter(watched, event);
    const auto list = static_cast<QAbstractItemView*>(watched->parent());
    const auto help = static_cast<QHelpEvent*>(event);
    const QModelIndex entry = list->indexAt(help->pos());
    const QString text = entry.data().toString();
    const bool isCut = list->fontMetrics().horizontalAdvance(text) + 3 > list->visualRect(entry).width();
    // Off every entry the text is empty, and showing an empty text hides the tooltip.
    QToolTip::showText(help->globalPos(), isCut ? text : QString(), list);
    return true;
}
