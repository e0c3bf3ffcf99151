/*
 * Lays a picture and two texts over a list's viewport and shows them while the model has no
 * top-level rows. Signals of the model and resizes of the viewport both lead to update(), which
 * fits the note to the viewport and decides whether it is visible.
 */
#include "program/controls/empty_note.h"

#include <QAbstractItemView>
#include <QEvent>
#include <QVBoxLayout>

#include "program/controls/skin.h"
#include "program/controls/theme.h"

EmptyNote::EmptyNote(QAbstractItemView* list, const QString& picture)
    : QWidget(list->viewport()), list(list), missing(new QLabel), advice(new QLabel)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    auto icon = new QLabel;
    icon->setPixmap(LoadSkinImage(picture));
    Theme::setLook(advice, Theme::Look::Note);
    auto layout = new QVBoxLayout(this);
    layout->setContentsMargins(8, 0, 8, 0); // there are low lists
    layout->addStretch();
    for (QLabel* label : {icon, missing, advice}) {
        label->setAlignment(Qt::AlignCenter);
        label->setWordWrap(label != icon);
        layout->addWidget(label);
    }
    layout->addStretch();

    // The signals are those of the model set now: the list must have its model before the note is
    // made, and keep it.
    const QAbstractItemModel* model = list->model();
    connect(model, &QAbstractItemModel::rowsInserted, this, &EmptyNote::update);
    connect(model, &QAbstractItemModel::rowsRemoved, this, &EmptyNote::update);
    connect(model, &QAbstractItemModel::modelReset, this, &EmptyNote::update);
    list->viewport()->installEventFilter(this);
    update();
}

void EmptyNote::setTexts(const QString& what, const QString& why)
{
    missing->setText(what);
    advice->setText(why);
    // A hidden label takes no room in the layout, so the rest stays centred.
    advice->setHidden(why.isEmpty());
}

bool EmptyNote::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        update();
    return QWidget::eventFilter(watched, event);
}

void EmptyNote::update()
{
    setGeometry(list->viewport()->rect());
    setVisible(list->model()->rowCount() == 0);
}
