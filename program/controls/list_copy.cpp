/*
 * Copies the texts of a model into a sheet while the event loop goes on. A zero timer calls
 * takeSome, which reads rows for a short while per turn; takeAll reads the rest before a change to
 * the model would shift them. The finished sheet waits here until whenDone has named a taker.
 */
#include "program/controls/list_copy.h"

#include "support/base/time.h"

using namespace std::chrono_literals;

ListCopy::ListCopy(QAbstractItemModel* list) : QObject(list), list(*list), count(list->rowCount())
{
    for (int column = 0; column < list->columnCount(); ++column)
        sheet.headings.append(list->headerData(column, Qt::Horizontal).toString());
    using Model = QAbstractItemModel;
    for (const auto change : {&Model::rowsAboutToBeInserted, &Model::rowsAboutToBeRemoved}) {
        // Rows added behind the counted ones do not matter: with a count of 5, an insertion at 5
        // is ignored.
        connect(list, change, this, [this](const QModelIndex&, int first) {
            if (first < count)
                takeAll();
        });
    }
    connect(list, &Model::rowsAboutToBeMoved, this, &ListCopy::takeAll);
    connect(list, &Model::layoutAboutToBeChanged, this, &ListCopy::takeAll);
    connect(list, &Model::modelAboutToBeReset, this, &ListCopy::takeAll);
    connect(&turn, &QTimer::timeout, this, &ListCopy::takeSome);
    turn.start(0);
}

void ListCopy::whenDone(std::function<void(Sheet)> next)
{
    taker = std::move(next);
    // The timer has stopped if all texts were there already; it calls the taker from the event
    // loop, not from here.
    turn.start(0);
}

void ListCopy::takeRow()
{
    QStringList& texts = sheet.rows.emplace_back();
    for (int column = 0; column < sheet.headings.size(); ++column) {
        const QModelIndex cell = list.index(int(sheet.rows.size()) - 1, column);
        const QString text = cell.data().toString();
        texts.append(text.isEmpty() ? cell.data(Qt::AccessibleTextRole).toString() : text); // of a picture
    }
}

void ListCopy::takeAll()
{
    while (int(sheet.rows.size()) < count)
        takeRow();
}

void ListCopy::takeSome()
{
    const auto end = Clock::steady() + 10ms;
    while (int(sheet.rows.size()) < count) {
        takeRow();
        if (Clock::steady() >= end)
            return;
    }
    turn.stop();
    if (taker) {
        // Moving the sheet out empties it, so a later change would make takeAll read the rows
        // again.
        disconnect(&list, nullptr, this, nullptr);
        taker(std::move(sheet));
        deleteLater();
    }
}
